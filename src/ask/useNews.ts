import { useEffect, useState } from 'react'

const taken = new WeakSet<object>()

/** Takes what a host hands in once for each `nonce`, and not again when the component was closed in between. */
export function useNews<T extends { nonce: number }>(handed: T | undefined, take: (handed: T) => void): void {
  const [seen, setSeen] = useState(() => (handed && taken.has(handed) ? handed.nonce : undefined))
  useEffect(() => {
    if (handed) taken.add(handed)
  }, [handed])
  if (handed && handed.nonce !== seen) {
    setSeen(handed.nonce)
    take(handed)
  }
}
