/**
 * Whether the pupil wants the new photos of a homework to be read, or has stopped that. A reading that waits for other
 * work lives in the window only, whose own storage outlives it.
 */
const KEY = 'vesko.photos.wanted'
const KEPT = 50

function wishes(): [id: string, isWanted: boolean][] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(KEY) ?? '[]')
    return Array.isArray(stored) ? (stored as [string, boolean][]).filter(Array.isArray) : []
  } catch {
    return []
  }
}

export function noteWish(id: string, isWanted: boolean): void {
  const others = wishes().filter(([other]) => other !== id)
  try {
    localStorage.setItem(KEY, JSON.stringify([...others, [id, isWanted]].slice(-KEPT)))
  } catch {
    // A full storage costs what a window that closes too soon has promised.
  }
}

export const wishFor = (id: string): boolean | undefined => wishes().find(([other]) => other === id)?.[1]
