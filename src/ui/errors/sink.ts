/** Message and stack of whatever was thrown; not every thrown value is an error. */
export function describeError(error: unknown): { message: string; stack: string } {
  const { message, stack } = (error ?? {}) as { message?: unknown; stack?: unknown }
  return { message: String(message || error), stack: typeof stack === 'string' ? stack : '' }
}

/** Writes a page error into the main log, where the window's bridge offers it, and to the console. */
export function logPageError(where: string, error: unknown, componentStack: string) {
  const { message, stack } = describeError(error)
  try {
    window.veskoAPI?.logRenderer?.('error', `[${where}] ${message}\n${stack}\n${componentStack}`)
  } catch {
    // Logging never fails the page.
  }
  console.error('[ErrorBoundary]', where, error)
}

function asError(reason: unknown): Error {
  if (reason instanceof Error) return reason
  if (typeof reason === 'string') return new Error(reason)
  try {
    return new Error(JSON.stringify(reason))
  } catch {
    // A circular reason would otherwise raise a second error inside the handler of the first.
    return new Error(String(reason))
  }
}

/** Brings uncaught errors and unhandled rejections of the page into the main log. */
export function installErrorSink() {
  if (typeof window === 'undefined' || window.__errSinkOn) return
  window.__errSinkOn = true
  window.addEventListener('error', (event) => {
    logPageError('window.onerror', event.error ?? new Error(event.message || '未知错误'), '')
  })
  window.addEventListener('unhandledrejection', (event) => {
    logPageError('unhandledrejection', asError(event.reason), '')
  })
}
