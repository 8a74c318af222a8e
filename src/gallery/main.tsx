import { createRoot } from 'react-dom/client'
import { installMathStyles } from '../shell/mathStyles'
import { installTooltips } from '../ui/controls/tooltips'
import { ErrorBoundary } from '../ui/errors/ErrorBoundary'
import '../ui/theme/tokens.css'
import '../ui/theme/base.css'
import '../ui/theme/contrast.css'
import { Gallery } from './Gallery'

installMathStyles()
installTooltips()
createRoot(document.getElementById('root')!).render(
  <ErrorBoundary>
    <Gallery />
  </ErrorBoundary>,
)
