import { CallsContext } from '../ui/chrome/windowMode'
import { ErrorBoundary } from '../ui/errors/ErrorBoundary'
import { useOverlays } from '../window/overlays'

/** Whatever is open above the page, the latest on top. One that fails takes nothing else along. */
export function OverlayLayer() {
  return useOverlays(({ list }) => list).map(({ id, key, element, calls }) => (
    <ErrorBoundary key={id} where={key || '弹窗'}>
      <CallsContext value={calls}>{element}</CallsContext>
    </ErrorBoundary>
  ))
}
