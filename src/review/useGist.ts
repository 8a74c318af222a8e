import { useEffect, useState } from 'react'

/** Answers by what was asked about, for as long as the page lives: each one costs a call to a model. */
const known = new Map<string, string>()
/** Also kept for a pupil who has turned to something else before the answer came. */
const asked = new Map<string, Promise<void>>()

function askOnce(key: string, ask: () => Promise<string>): Promise<void> {
  const answer =
    asked.get(key) ??
    ask()
      // A gist that couldn't be had comes as an empty one.
      .catch(() => '')
      .then((gist) => {
        if (gist) known.set(key, gist)
        // The counted sentence stands in its place, and the next look asks again.
        else asked.delete(key)
      })
  asked.set(key, answer)
  return answer
}

/**
 * What a model says about a content that its key names; empty until the answer comes, and without one. An empty key
 * asks nothing.
 */
export function useGist(key: string, ask: () => Promise<string>): string {
  const [, setArrived] = useState('')
  useEffect(() => {
    if (!key || known.has(key)) return
    let current = true
    void askOnce(key, ask).then(() => current && setArrived(key))
    return () => {
      current = false
    }
    // The key says all that the question depends on.
    // eslint-disable-next-line react-hooks/exhaustive-deps
  }, [key])
  return known.get(key) ?? ''
}
