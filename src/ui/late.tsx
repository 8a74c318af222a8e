import { useEffect, useState, type ComponentType, type ReactElement, type ReactNode } from 'react'

/** By then the window is there and has asked for its data. */
const SOON_MS = 800

/** `meanwhile` is shown until the code has come. */
type LateProps<P> = P & { meanwhile?: ReactNode }

/**
 * A component whose code comes when it is first shown, or earlier by `soon`. React's own `lazy` suspends the screen
 * for it, and what comes after a suspension is held back for up to 300 ms. A failure is raised in its place, and the
 * next one that is shown tries again.
 */
export function late<P extends object>(load: () => Promise<ComponentType<P>>) {
  let ready: ComponentType<P> | undefined
  const fetch = async () => (ready ??= await load())
  function Late({ meanwhile, ...props }: LateProps<P>) {
    const [View, setView] = useState(() => ready)
    const [failure, setFailure] = useState<{ error: unknown }>()
    useEffect(() => {
      if (View) return
      let current = true
      fetch().then(
        (come) => current && setView(() => come),
        (error: unknown) => current && setFailure({ error }),
      )
      return () => {
        current = false
      }
    }, [View])
    if (failure) throw failure.error
    return View ? <View {...(props as unknown as P)} /> : meanwhile
  }
  /** Fetches the code when the window has time for it; a failure shows when the component does. */
  const soon = () => void setTimeout(() => void fetch().catch(() => {}), SOON_MS)
  return Object.assign(Late, { soon })
}

/** Whether the code of an element may still be on its way. */
export const isLate = (element: ReactElement): element is ReactElement<{ meanwhile?: ReactNode }> =>
  typeof element.type === 'function' && 'soon' in element.type
