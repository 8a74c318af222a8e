/** Speaking into a text field: the words go where the pupil writes, whatever they would mean to somebody else. */
import { requestErrorText } from '../window/requestError'
import { askTakeover } from './hold'
import type { VoiceSurfaceOptions } from './VoiceSurface'

export interface DictationOptions {
  /** Gets the words; an empty text when nothing was understood. */
  onText: (text: string) => void
  /** The microphone didn't open, or the recognition failed. */
  onProblem: (problem: string) => void
}

export const dictation = ({ onText, onProblem }: DictationOptions): VoiceSurfaceOptions => ({
  confirmTakeover: askTakeover,
  onHearing:
    () =>
    ({ text, error, late }) => {
      if (late) return
      if (error) onProblem(requestErrorText(error))
      else onText(text)
    },
  onNotice: onProblem,
})

/** What was said goes on a line of its own below what is written. */
export function withSaid(text: string, said: string): string {
  const written = text.trim()
  return written ? `${written}\n${said}` : said
}
