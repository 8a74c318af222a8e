/** The whole screen, where the system grants it. */
export const enterFullScreen = (): void => void document.documentElement.requestFullscreen?.().catch(() => {})

export const leaveFullScreen = (): void => {
  if (document.fullscreenElement) void document.exitFullscreen().catch(() => {})
}
