/** What became of the last thing that the pupil did on the submit page; it waits for him when he looks elsewhere. */
import { create } from 'zustand'
import { plainMessage } from '../bridge'

interface SubmitNote {
  tone: 'right' | 'wrong' | 'busy'
  text: string
}

export const useSubmitNotes = create<Readonly<Record<string, SubmitNote | undefined>>>(() => ({}))

const note = (id: string, value?: SubmitNote) => useSubmitNotes.setState({ [id]: value })

/** Says what is going on, and then how it ended: `work` answers the sentence, or nothing when there is none. */
export async function noted(
  id: string,
  doing: string,
  work: () => Promise<string | undefined>,
): Promise<void> {
  note(id, { tone: 'busy', text: doing })
  try {
    const text = await work()
    note(id, text ? { tone: 'right', text } : undefined)
  } catch (error) {
    note(id, { tone: 'wrong', text: plainMessage(error) })
  }
}
