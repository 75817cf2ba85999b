/** Pages that came over plain http have no clipboard of their own; there the browser copies what is marked. */
function copyMarked(text: string): void {
  const field = document.createElement('textarea')
  field.value = text
  field.readOnly = true // no keyboard
  field.style.cssText = 'position: fixed; top: 0; opacity: 0; font-size: 16px' // iOS zooms in on smaller letters
  document.body.append(field)
  field.select()
  const isCopied = document.execCommand('copy')
  field.remove()
  if (!isCopied) throw new Error('no clipboard')
}

export async function copyInBrowser(text: string): Promise<void> {
  if ('clipboard' in navigator) await navigator.clipboard.writeText(text)
  else copyMarked(text)
}
