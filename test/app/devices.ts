import type { Page } from 'playwright-core'

declare global {
  interface Window {
    /** Every camera and microphone that the page has opened. */
    tracks: MediaStreamTrack[]
    /** What the page listens with. */
    ear?: AudioContext
    /** What keeps the computer awake. */
    locks: WakeLockSentinel[]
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
    window.locks = []
    const lock = navigator.wakeLock.request.bind(navigator.wakeLock)
    navigator.wakeLock.request = async (type) => {
      const taken = await lock(type)
      window.locks.push(taken)
      return taken
    }
    window.AudioContext = class extends AudioContext {
      constructor(options?: AudioContextOptions) {
        super(options)
        window.ear = this
      }
    }
  })

/** Waits until the microphone has been heard for a second, which a busy machine begins late. */
export const hearsASecond = (page: Page): Promise<unknown> =>
  page.waitForFunction(() => window.tracks.at(-1)?.readyState === 'live' && window.ear!.currentTime > 1)

/** The kinds of those that are still on. */
export const openDevices = (page: Page): Promise<string[]> =>
  page.evaluate(() => window.tracks.filter(({ readyState }) => readyState === 'live').map(({ kind }) => kind))

export const staysAwake = (page: Page): Promise<boolean> =>
  page.evaluate(() => window.locks.some(({ released }) => !released))

/** Lets whoever stands at the page's microphone speak, or be silent. */
export const speaks = (page: Page, aloud: boolean): Promise<void> =>
  page.evaluate((aloud) => {
    for (const track of window.tracks) if (track.kind === 'audio') track.enabled = aloud
  }, aloud)
