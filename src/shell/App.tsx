/*
 * Puts the main window together: the top bar, the current room and the layers above it, with the
 * navigation state choosing the room. Home stays mounted and is only hidden, while another room is
 * mounted on entering and dropped on leaving. Mounting also starts the loading and the
 * subscriptions of the window.
 */
import { useEffect } from 'react'
import { CompanionLayer } from '../companion/CompanionLayer'
import { Toast } from '../ui/controls/Toast'
import { MissingKeyNote } from '../settings/MissingKeyNote'
import { ErrorBoundary } from '../ui/errors/ErrorBoundary'
import styles from './App.module.css'
import { useNavigation, type ModuleKey } from '../window/navigation'
import { OverlayLayer } from './OverlayLayer'
import { KeptRoom } from './KeptRoom'
import { ROOMS } from './rooms'
import { startMainWindow } from './start'
import { useToast } from '../window/toast'
import { TopBar } from './TopBar'

/** The main window: one room at a time, and whatever lies above it. */
export function App() {
  // The function that startMainWindow answers serves as the clean-up of the effect, so unmounting
  // ends every subscription.
  useEffect(startMainWindow, [])
  const module = useNavigation((state) => state.module)
  return (
    <div className={styles.app}>
      <TopBar />
      <MissingKeyNote />
      <main className={styles.main}>
        <KeptRoom here={module === 'home'}>
          <Room name="home" />
        </KeptRoom>
        {module !== 'home' && <Room key={module} name={module} />}
      </main>
      <OverlayLayer />
      <CompanionLayer />
      <AppToast />
    </div>
  )
}

/**
 * Each room has its own error boundary, so one that fails leaves the top bar and the layers
 * standing.
 */
function Room({ name }: { name: ModuleKey }) {
  const View = ROOMS[name]
  return (
    <ErrorBoundary where={name}>
      <View />
    </ErrorBoundary>
  )
}

function AppToast() {
  const text = useToast((state) => state.text)
  return text !== null && <Toast data-act="app-toast">{text}</Toast>
}
