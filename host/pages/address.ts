// The browser gives pages from disk no origin that could store things or load modules, so they are served under a
// fixed name on the loopback interface. The application never sees that name: to it they are files.

export const ORIGIN = 'http://app.localhost'

export const toPage = (url: string): string => (url.startsWith('file:///') ? ORIGIN + url.slice(7) : url)

export const fromPage = (url: string): string =>
  url.startsWith(`${ORIGIN}/`) ? `file://${url.slice(ORIGIN.length)}` : url

/** A blank page, for a window that has nothing to show yet. */
export const BOOT = '/.boot'

/** Whether a window only waits for its first page there. */
export const isBlank = (url: string): boolean =>
  url.startsWith(ORIGIN + BOOT) || url.startsWith('about:blank#host-')
