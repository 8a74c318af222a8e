import { withoutPunctuation } from '../voice/commands'

/** Whether an utterance is mostly made of the words that the system itself is saying. */
export function isEcho(utterance: string, spoken: string): boolean {
  const heard = [...withoutPunctuation(utterance)]
  const left = new Map<string, number>()
  for (const char of withoutPunctuation(spoken)) left.set(char, (left.get(char) ?? 0) + 1)
  if (!heard.length || !left.size) return false
  const matches = heard.filter((char) => {
    const count = left.get(char) ?? 0
    left.set(char, count - 1)
    return count > 0
  })
  return matches.length / heard.length >= 0.6
}
