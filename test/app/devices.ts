import type { Page } from 'playwright-core'

declare global {
  interface Window {
    /** Every camera and microphone that the page has opened. */
    tracks: MediaStreamTrack[]
  }
}

/** Notes the devices that the page opens from now on. */
export const watchDevices = (page: Page): Promise<void> =>
  page.evaluate(() => {
    window.tracks = []
    const devices = navigator.mediaDevices
    const open = devices.getUserMedia.bind(devices)
    devices.getUserMedia = async (wanted) => {
      const stream = await open(wanted)
      window.tracks.push(...stream.getTracks())
      return stream
    }
  })

/** The kinds of those that are still on. */
export const openDevices = (page: Page): Promise<string[]> =>
  page.evaluate(() => window.tracks.filter(({ readyState }) => readyState === 'live').map(({ kind }) => kind))

/** Lets whoever stands at the page's microphone speak, or be silent. */
export const speaks = (page: Page, aloud: boolean): Promise<void> =>
  page.evaluate((aloud) => {
    for (const track of window.tracks) if (track.kind === 'audio') track.enabled = aloud
  }, aloud)
