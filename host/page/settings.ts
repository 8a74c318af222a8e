/** What the main process tells the isolated world of a page; scripts of the page itself never see it. */
export type PageSettings = {
  /** Address of the bridge socket, which holds the secret too. */
  socket: string
  /** This document's own name, so that the main process can tell it from the one before. */
  document: string
  /** Only this window's bridge knows it. */
  secret: string
  /** Name under which the two worlds of the page find each other. */
  mark: string
  /** Schemes that the page may fetch, and where their answers are. */
  schemes: string[]
  schemeAddress: string
  /** Whether the window is on a screen, where its user can close it. */
  seen: boolean
}

declare global {
  var __host: PageSettings
}

export const settings = (): PageSettings => globalThis.__host
