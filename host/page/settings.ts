/** What the main process tells the isolated world of a page; scripts of the page itself never see it. */
export type PageSettings = {
  /** Address of the bridge socket, with the window's secret. */
  socket: string
  /** This document's own name, so that the main process can tell it from the one before. */
  document: string
  secret: string
  /** Name under which the two worlds of the page find each other. */
  mark: string
  /** Schemes that the page may fetch, and where their answers are. */
  schemes: string[]
  schemeAddress: string
}

declare global {
  var __host: PageSettings
}

export const settings = (): PageSettings => globalThis.__host
