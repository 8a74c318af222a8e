/** The live caption of one turn in a call. */
import type { AsrStreamResult } from '../../common/records/voice'

interface CaptionState {
  /** What won't change any more. */
  committed: string
  /** The words that are still being recognised. */
  preview: string
  submitText: string
}

export const EMPTY_CAPTION: CaptionState = { committed: '', preview: '', submitText: '' }

export function foldAsrResult(result: AsrStreamResult, previous: CaptionState): CaptionState {
  const seen = new Set<string>()
  const pieces = result.utterances
    .toSorted((a, b) => a.startMs - b.startMs)
    .filter(({ text, startMs, endMs }) => {
      const piece = `${startMs} ${endMs} ${text}`
      if (!text || seen.has(piece)) return false
      seen.add(piece)
      return true
    })
  const definite = pieces.filter(({ definite }) => definite === true)
  const preview = pieces.findLast(({ definite }) => definite !== true)?.text ?? ''
  const committed = definite
    .map(({ text }) => text)
    .join('')
    .trim()
  const full = result.text.trim()
  if (committed) return { committed, preview, submitText: committed }
  if (result.final && full) return { committed: full, preview: '', submitText: full }
  return { committed: '', preview: full || preview, submitText: previous.submitText }
}

/** Every word of the turn; the last sentence may never have become certain. */
export const captionText = ({ submitText, committed, preview }: CaptionState): string =>
  committed ? committed + preview : submitText || preview
