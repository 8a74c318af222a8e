import '../common/bridge/globals'

declare global {
  interface Window {
    /** Set once the page's error sink listens. */
    __errSinkOn?: boolean
  }
}
