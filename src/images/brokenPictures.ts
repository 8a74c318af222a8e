/**
 * Stored pictures that could not be loaded, mostly because a virus scanner or sync tool holds their files. They are
 * asked for again until they come, and then shown wherever they were missing.
 */
import { imageUrl, smallUrl, storedImageName } from './references'
import { loadImageAnew } from './revisions'

const FIRST_PAUSE_MS = 2000
const LAST_PAUSE_MS = 60_000
/** Whoever has not come by then was deleted. */
const TRIES = 12

const awaited = new Set<string>()

async function awaitPicture(name: string): Promise<void> {
  if (awaited.has(name)) return
  awaited.add(name)
  for (let tried = 0; tried < TRIES; tried++) {
    const pause = Math.min(FIRST_PAUSE_MS * 2 ** tried, LAST_PAUSE_MS)
    await new Promise((over) => setTimeout(over, pause))
    if (await loads(name)) {
      loadImageAnew(name)
      break
    }
  }
  awaited.delete(name)
}

async function loads(name: string): Promise<boolean> {
  const picture = Object.assign(new Image(), { src: smallUrl(imageUrl(name)) })
  return picture.decode().then(
    () => true,
    () => false,
  )
}

/** Answers the function that ends it. */
export function watchBrokenPictures(): () => void {
  const failed = ({ target }: Event) => {
    const name =
      target instanceof HTMLImageElement && target.src.startsWith('appimg:') && storedImageName(target.src)
    if (name) void awaitPicture(name)
  }
  // Such an event doesn't rise, but it can be caught on its way down.
  document.addEventListener('error', failed, true)
  return () => document.removeEventListener('error', failed, true)
}
