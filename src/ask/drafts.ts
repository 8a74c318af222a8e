/**
 * What the pupil has written or attached in a drawer but not sent, so that closing it loses nothing. Two rooms may show
 * the same drawer: what is sent in one no longer waits in the other.
 */
import { create } from 'zustand'
import { withHanded } from '../chat/handed'

interface Draft {
  text: string
  /** What of the text was put there by a press on something. */
  handed: readonly string[]
  focus: string | undefined
  pictures: readonly string[]
}

const EMPTY: Draft = { text: '', handed: [], focus: undefined, pictures: [] }
const useDrafts = create<Readonly<Record<string, Draft>>>(() => ({}))

export const draftOf = (key: string): Draft => useDrafts.getState()[key] ?? EMPTY

export const useDraft = <K extends keyof Draft>(key: string, member: K): Draft[K] =>
  useDrafts((drafts) => (drafts[key] ?? EMPTY)[member])

export function changeDraft(key: string, change: Partial<Draft>): void {
  const { [key]: before = EMPTY, ...others } = useDrafts.getState()
  const draft = { ...before, ...change }
  const isEmpty = !draft.text && !draft.handed.length && !draft.focus && !draft.pictures.length
  useDrafts.setState(isEmpty ? others : { ...others, [key]: draft }, true)
}

/** Takes out what goes along with words that are `said` aloud, where the text of a question of his own stays. */
export function takeWithSaid(key: string, said: string): Pick<Draft, 'text' | 'focus' | 'pictures'> {
  const { text: draft, handed, focus, pictures } = draftOf(key)
  const { text, left } = withHanded(draft, handed, said)
  changeDraft(key, { ...EMPTY, text: left })
  return { text, focus, pictures }
}

/** The drawers on the screen; two rooms may show the same. */
const seen: string[] = []

/** Answers the function that ends it. */
export function showDraft(key: string): () => void {
  seen.push(key)
  return () => void seen.splice(seen.indexOf(key), 1)
}

export const isDraftSeen = (key: string): boolean => seen.includes(key)

/** Of the conversation that the board of an assignment shows beside its tabs. */
export const boardDraftKey = (assignmentId: string): string => `kb:${assignmentId}::companion`
