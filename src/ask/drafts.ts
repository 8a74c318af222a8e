/** What the pupil has written or attached in a drawer but not sent, so that closing it loses nothing. */
interface Draft {
  text: string
  focus: string | undefined
  pictures: readonly string[]
}

const EMPTY: Draft = { text: '', focus: undefined, pictures: [] }
const drafts = new Map<string, Draft>()

export const draftOf = (key: string | undefined): Draft => (key && drafts.get(key)) || EMPTY

export function keepDraft(key: string | undefined, change: Partial<Draft>): void {
  if (!key) return
  const draft = { ...draftOf(key), ...change }
  if (draft.text || draft.focus || draft.pictures.length) drafts.set(key, draft)
  else drafts.delete(key)
}
