import { defineFamily } from '../kit'

export interface CartLine {
  id: string
  skuId: string
  quantity: number
}
/** The buyer's lines with these ids, in the cart's order. */
export const lines = (_buyerId: string, _ids: readonly string[]): CartLine[] => []
/** Takes ordered lines out of the cart. */
export const drop = (_buyerId: string, _ids: readonly string[]): void => {}

export default defineFamily({ name: 'cart' })
