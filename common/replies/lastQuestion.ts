/** What a tutor has asked last: praise, advice and a nudge behind a question don't take it back. */

const IN_PASSING = /（[^（）？?]{0,200}）/g
/** Somebody else's words, with who says them. */
const QUOTED =
  /(?:[^。！!？?\n“”]{0,12}[：:])?(?:“[^”]{0,200}”|「[^」]{0,200}」|『[^』]{0,200}』|"[^"\n]{0,200}")/g
const SENTENCE = /[^。！!？?\n]*\p{L}[^。！!？?\n]*[。！!？?]*/gu
/** He gives the answer himself. */
const ANSWERED = /^\s*(?:因为|由于|答案是|原来|当然是|就是因为)/

/** The sentences that he says himself. */
export const ownSentences = (reply: string): string[] =>
  reply.replace(IN_PASSING, '').replace(QUOTED, '“”').match(SENTENCE) ?? []

/** Empty where he asks nothing that waits for an answer. */
export function lastQuestion(reply: string): string {
  const sentences = ownSentences(reply)
  const at = sentences.findLastIndex((sentence) => /[？?]/.test(sentence))
  return at < 0 || ANSWERED.test(sentences[at + 1] ?? '') ? '' : sentences[at]!
}
