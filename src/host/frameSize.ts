/** px across which the app's frame stops growing with the window */
export const WIDEST_FRAME = 430

/** Without asking for the layout, which may not even be begun. */
export const frameSize = () => ({ width: Math.min(window.innerWidth, WIDEST_FRAME), height: window.innerHeight })
