/*
 * Puts the app on the page: the window-wide helpers are installed first, then the screen is
 * awaited and drawn inside an error boundary. The update prompt sits beside that boundary in one
 * of its own, so neither can take the other down.
 */
import { createRoot } from 'react-dom/client'
import { canUse } from './bridge'
import { BootScreenRemover } from './shell/BootScreenRemover'
import { copyFormulas } from './selection/selectedText'
import { installMathStyles } from './shell/mathStyles'
import type { Screen } from './shell/screenFor'
import { installDoublePress } from './ui/controls/doublePress'
import { installTooltips } from './ui/controls/tooltips'
import { ErrorBoundary } from './ui/errors/ErrorBoundary'
import { late } from './ui/late'
import { installErrorSink } from './ui/errors/sink'
import './ui/theme/tokens.css'
import './ui/theme/base.css'
import './ui/theme/contrast.css'

const UpdatePrompt = late(async () => (await import('./update/StartupUpdateDialog')).StartupUpdateDialog)

/** A screen that can't be loaded is shown and logged like one that can't be drawn. */
const missing = (error: unknown): Screen => ({
  where: 'ui',
  initialDate: '',
  // Throwing only while drawing lets the boundary around the screen catch the loading error;
  // thrown earlier, it would reject mount and nothing would be rendered.
  View: () => {
    throw error
  },
})

export async function mount(loading: Promise<Screen>) {
  installMathStyles()
  copyFormulas()
  installErrorSink()
  installTooltips()
  installDoublePress()
  // The catch covers loading alone, and the update prompt is rendered in either case.
  const { where, View, initialDate } = await loading.catch(missing)
  createRoot(document.getElementById('root')!).render(
    <>
      <BootScreenRemover />
      <ErrorBoundary where={where}>
        <View initialDate={initialDate} />
      </ErrorBoundary>
      {/* What is broken above may be what an update mends. */}
      {canUse('checkForUpdate') && (
        <ErrorBoundary where="升级提示" fallback={() => null}>
          <UpdatePrompt />
        </ErrorBoundary>
      )}
    </>,
  )
}
