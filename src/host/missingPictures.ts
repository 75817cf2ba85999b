import { nextTurn } from './clock'

/** Transparent, and with the proportions of a usual banner where a picture gives its box its height. */
const GROUND = 'data:image/svg+xml,%3Csvg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 1"/%3E'

/**
 * What stands in the place of a picture that doesn't load: the placeholder, or what `data-instead` of the picture says:
 * another address, "ground" for the plain ground behind it, "owner" where its owner sees to it alone. An owner who has
 * answered the failure with another picture or none at all keeps his. Another address is tried again, and where that one
 * doesn't load either, the ground is left.
 */
export function replaceMissingPictures(placeholder: string): void {
  const replace = ({ target: picture }: Event) => {
    if (!(picture instanceof HTMLImageElement) || picture.dataset.instead === 'owner') return
    const missing = picture.src
    nextTurn(() => {
      const { instead = placeholder } = picture.dataset
      const shown = picture.getAttribute('src')
      if (!picture.isConnected || picture.src !== missing || shown === GROUND) return
      picture.src = instead === 'ground' || shown === instead ? GROUND : instead
    })
  }
  document.addEventListener('error', replace, true) // failures of pictures don't rise, but they can be caught on the way down
}
