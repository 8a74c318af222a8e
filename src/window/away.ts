import { bridge } from '../bridge'
import { useNavigation } from './navigation'

/**
 * Tells when nobody is left before what was open: the pupil has closed the window to the tray, or turned to another
 * room with this put aside. Answers the function that ends it.
 */
export function onAway(leave: () => void): () => void {
  const ends = [
    bridge.onWindowAway(leave),
    useNavigation.subscribe(({ module }, before) => {
      if (module !== before.module) leave()
    }),
  ]
  return () => ends.forEach((end) => end())
}
