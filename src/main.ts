import { screenFor } from './shell/screenFor'

let started = false

/**
 * The boot screen stands in the document itself. Loading the rest only from the first frame on keeps that frame
 * as quick as an empty page's.
 */
async function start() {
  if (started) return
  started = true
  const screen = screenFor(location.search)
  // Reported where the page is mounted.
  screen.catch(() => {})
  const { mount } = await import('./mount')
  await mount(screen)
}

requestAnimationFrame(() => void start())
// A window that is still hidden draws no frames.
setTimeout(() => void start(), 100)
