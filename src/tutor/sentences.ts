import { endsSentence, maskWhole } from '../voice/whole'

/** Cuts what a talk says into what is spoken in one go; line breaks and commas don't cut, nor anything in a formula. */
export function splitTutorSentences(text: string): string[] {
  const masked = maskWhole(text)
  const sentences: string[] = []
  let start = 0
  for (const { index } of masked.matchAll(/[。！？!?；;]/g)) {
    if (endsSentence(masked, index) === false) continue
    sentences.push(text.slice(start, index + 1))
    start = index + 1
  }
  return [...sentences, text.slice(start)].map((sentence) => sentence.trim()).filter(Boolean)
}
