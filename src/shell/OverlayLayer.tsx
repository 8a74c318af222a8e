import { cloneElement, type ReactElement } from 'react'
import { CallsContext } from '../ui/chrome/windowMode'
import { ErrorBoundary } from '../ui/errors/ErrorBoundary'
import { isLate } from '../ui/late'
import { useOverlays } from '../window/overlays'
import { LoadingCover } from './LoadingCover'

const covered = (element: ReactElement) =>
  isLate(element) ? cloneElement(element, { meanwhile: <LoadingCover /> }) : element

/** Whatever is open above the page, the latest on top. One that fails takes nothing else along. */
export function OverlayLayer() {
  return useOverlays(({ list }) => list).map(({ id, key, element, calls }) => (
    <ErrorBoundary key={id} where={key || '弹窗'}>
      <CallsContext value={calls}>{covered(element)}</CallsContext>
    </ErrorBoundary>
  ))
}
