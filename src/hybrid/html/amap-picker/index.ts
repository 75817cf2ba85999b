/*
 * Adds the shared and the picker's own styles before the picker starts.
 */
import tokens from '@/styles/tokens.css?inline'
import look from './picker.css?inline'
import { startMapPicker } from './picker'

const style = document.createElement('style')
style.textContent = tokens + look
document.head.append(style)

startMapPicker()
