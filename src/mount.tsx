import { createRoot } from 'react-dom/client'
import { BootScreenRemover } from './shell/BootScreenRemover'
import { installMathStyles } from './shell/mathStyles'
import type { Screen } from './shell/screenFor'
import { installDoublePress } from './ui/controls/doublePress'
import { installTooltips } from './ui/controls/tooltips'
import { ErrorBoundary } from './ui/errors/ErrorBoundary'
import { installErrorSink } from './ui/errors/sink'
import './ui/theme/tokens.css'
import './ui/theme/base.css'

/** A screen that can't be loaded is shown and logged like one that can't be drawn. */
const missing = (error: unknown): Screen => ({
  where: 'ui',
  initialDate: '',
  View: () => {
    throw error
  },
})

export async function mount(loading: Promise<Screen>) {
  installMathStyles()
  installErrorSink()
  installTooltips()
  installDoublePress()
  const { where, View, initialDate } = await loading.catch(missing)
  createRoot(document.getElementById('root')!).render(
    <>
      <BootScreenRemover />
      <ErrorBoundary where={where}>
        <View initialDate={initialDate} />
      </ErrorBoundary>
    </>,
  )
}
