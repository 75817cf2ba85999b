/** The browser's own choice of pictures, or its camera; nothing when the buyer cancels. */
export function openFileDialog(multiple: boolean, camera: boolean): Promise<File[]> {
  const input = document.createElement('input')
  Object.assign(input, { type: 'file', accept: 'image/*', multiple, hidden: true })
  if (camera) input.capture = 'environment'
  document.body.append(input) // some engines forget one that is not in the document
  return new Promise<File[]>((resolve) => {
    input.onchange = () => resolve([...(input.files ?? [])])
    input.oncancel = () => resolve([])
    input.click()
  }).finally(() => input.remove())
}
