import { ErrorBoundary } from '../ui/errors/ErrorBoundary'
import { useOverlays } from '../window/overlays'

/** Whatever is open above the page, the latest on top. One that fails takes nothing else along. */
export function OverlayLayer() {
  return useOverlays(({ list }) => list).map(({ id, key, element }) => (
    <ErrorBoundary key={id} where={key || '弹窗'}>
      {element}
    </ErrorBoundary>
  ))
}
