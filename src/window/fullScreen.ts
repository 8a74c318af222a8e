import { useEffect } from 'react'

/** The whole screen, where the system grants it. */
export const enterFullScreen = async (): Promise<void> => {
  await document.documentElement.requestFullscreen?.().catch(() => {})
}

export const leaveFullScreen = (): void => {
  if (document.fullscreenElement) void document.exitFullscreen().catch(() => {})
}

/** Asks for the whole screen once, and gives it back however late it was granted. */
export function useFullScreen(): void {
  useEffect(() => {
    const entered = enterFullScreen()
    return () => {
      leaveFullScreen()
      void entered.then(leaveFullScreen)
    }
  }, [])
}
