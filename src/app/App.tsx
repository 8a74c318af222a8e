import { Suspense, useEffect } from 'react'
import { CompanionLayer } from '../companion/CompanionLayer'
import { Busy } from '../ui/controls/Spinner'
import { Toast } from '../ui/controls/Toast'
import { MissingKeyNote } from '../settings/MissingKeyNote'
import { StartupUpdateDialog } from '../update/StartupUpdateDialog'
import { ErrorBoundary } from '../ui/errors/ErrorBoundary'
import styles from './App.module.css'
import { useNavigation } from './navigation'
import { OverlayLayer } from './OverlayLayer'
import { ROOMS } from './rooms'
import { startMainWindow } from './start'
import { useToast } from './toast'
import { TopBar } from './TopBar'

/** The main window: one room at a time, and whatever lies above it. */
export function App() {
  useEffect(startMainWindow, [])
  const module = useNavigation((state) => state.module)
  const Room = ROOMS[module]
  return (
    <div className={styles.app}>
      <TopBar />
      <MissingKeyNote />
      <main className={styles.main}>
        <ErrorBoundary key={module} where={module}>
          <Suspense fallback={<Busy className={styles.soon}>正在打开…</Busy>}>
            <Room />
          </Suspense>
        </ErrorBoundary>
      </main>
      <OverlayLayer />
      <CompanionLayer />
      <AppToast />
      <StartupUpdateDialog />
    </div>
  )
}

function AppToast() {
  const text = useToast((state) => state.text)
  return text !== null && <Toast data-act="app-toast">{text}</Toast>
}
