import { useEffect, useState } from 'react'

/** Answers by what was asked about, for as long as the page lives: each one costs a call to a model. */
const known = new Map<string, string>()

/**
 * What a model says about a content that its key names; empty until the answer comes, and without one. An empty key
 * asks nothing.
 */
export function useGist(key: string, ask: () => Promise<string>): string {
  const [, setArrived] = useState('')
  useEffect(() => {
    if (!key || known.has(key)) return
    let current = true
    ask().then(
      (gist) => {
        if (!current) return
        known.set(key, String(gist ?? ''))
        setArrived(key)
      },
      // The counted sentence stands in its place.
      () => {},
    )
    return () => {
      current = false
    }
    // The key says all that the question depends on.
    // eslint-disable-next-line react-hooks/exhaustive-deps
  }, [key])
  return known.get(key) ?? ''
}
