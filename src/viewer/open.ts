import { late } from '../ui/late'
import { showOverlay, useOverlays } from '../window/overlays'
import type { ViewerTarget } from './target'

const ContentViewer = late(async () => (await import('./ContentViewer')).ContentViewer)

/**
 * Opens one more viewer above those that are open. What is open already, or lies in a pill, comes back as the pupil
 * left it. Answers the function that closes it.
 */
export function openViewer(target: ViewerTarget): () => void {
  const index = useOverlays.getState().list.filter(({ key }) => key.startsWith('viewer')).length
  const what = target.kind === 'image' ? target.src : target.code
  return showOverlay(ContentViewer, { target, index, startFull: true }, `viewer:${what}`)
}

/** What the card of a page calls that has a name of its own. */
export const pageViewer =
  (title: string) =>
  (kind: 'html', code: string, fileBase?: string): void =>
    void openViewer({ kind, code, fileBase, title })

/** What cards call when the pupil wants them in large. */
export const openFullscreenViewer = (
  kind: 'mindmap' | 'geogebra' | 'html',
  code: string,
  fileBase?: string,
): void => void openViewer(kind === 'geogebra' ? { kind, code } : { kind, code, fileBase })
