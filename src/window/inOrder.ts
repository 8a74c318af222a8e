/**
 * For reads that may overtake each other: call it before asking, and ask its answer whether the result is still
 * news. A result older than one already taken is not.
 */
export function inOrder() {
  let asked = 0
  let taken = 0
  return () => {
    const turn = ++asked
    return () => {
      if (turn < taken) return false
      taken = turn
      return true
    }
  }
}
