/**
 * A frame is as high as its page. So a page as high as its window would never be higher than at first, or grow with its
 * frame for ever: it is taken as if the window had this height.
 */
export const WINDOW_HEIGHT = 480

/** In large, or in a browser, the page has a window of its own. */
export const isAsHighAsPage = (): boolean =>
  parent !== window && !('fills' in document.documentElement.dataset)
