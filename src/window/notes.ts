/** Notes in the window's own storage, which outlives whatever ends the window. */

/** The last notes of a kind, each under what it is about. */
const KEPT = 50

export function notesOf<T>(kind: string) {
  const all = (): Record<string, T> => {
    try {
      const stored: unknown = JSON.parse(localStorage.getItem(kind) ?? '{}')
      return stored && typeof stored === 'object' ? (stored as Record<string, T>) : {}
    } catch {
      return {}
    }
  }
  return {
    about: (subject: string): T | undefined => all()[subject],

    /** A full storage keeps what it has. */
    note(subject: string, value: T): void {
      const others = Object.entries(all()).filter(([other]) => other !== subject)
      const kept = [...others, [subject, value] as const].slice(-KEPT)
      try {
        localStorage.setItem(kind, JSON.stringify(Object.fromEntries(kept)))
      } catch {
        // Nothing depends on a note alone.
      }
    },
  }
}
