import { create } from 'zustand'

/** Until the pupil types something, a draft has no text of its own and follows the stored one. */
type Draft = { text?: string; /** The stored text that he began to change. */ from: string }

/** Texts that the pupil is writing, by assignment. They outlast a look at another tab. */
export const useDrafts = create<Record<string, Draft | undefined>>(() => ({}))

export const setDraft = (id: string, draft: Draft | undefined) => useDrafts.setState({ [id]: draft })
