import { useCallback, useEffect, useState } from 'react'

type Shown<T> = { value: T }

/** A value that goes after a while. Showing it again, even the same one, starts the time anew. */
export function useTimed<T>(milliseconds: number) {
  const [shown, setShown] = useState<Shown<T> | null>(null)
  useEffect(() => {
    if (!shown) return
    const timer = setTimeout(() => setShown(null), milliseconds)
    return () => clearTimeout(timer)
  }, [shown, milliseconds])
  const show = useCallback((value: T | null) => setShown(value === null ? null : { value }), [])
  return [shown?.value ?? null, show] as const
}

/** Short notes under a control stay for 6 seconds. */
export const useNote = <T = string>() => useTimed<T>(6000)
