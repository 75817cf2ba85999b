import { defineFamily } from '../kit'

export interface PartAftersale {
  id: string
  aftersaleNo: string
  aftersaleTypeText: string
  statusText: string
  /** what can't be asked for again; [] once the case gave its goods back */
  items: { orderItemId: string; quantity: number }[]
}
/** The cases of one shop's part of an order, newest first. */
export const ofPart = (_subOrderId: string): PartAftersale[] => []

export default defineFamily({ name: 'aftersale' })
