import type { StyleValue } from 'vue'

export interface AdSlotProps {
  slotCode: string
  containerStyle?: StyleValue
  /** where every picture leads instead of its own target */
  navigationUrl?: string
  /** height in parts of the width: this room is kept until the pictures are known */
  reserve?: number
}
