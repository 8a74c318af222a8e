import { simplified } from '../../common/text/simplified'

/**
 * A first guess whether the pupil wants the solution of a task itself, or a whole text in Chinese. The model judges by
 * itself and always gets the rule, so a miss costs nothing, while a false hint withholds help: only plain phrases count.
 */
export type DirectRequest = 'answer' | 'translate'

/** 先别告诉我答案 and 做完再给我看答案 ask for something else. */
const NO_REFUSAL = '[^别不没后再]'
const ANSWER = new RegExp(
  `^${NO_REFUSAL}{0,8}(?:(?:(?:告诉|给|发)我|直接(?:说|给|报))${NO_REFUSAL}{0,6}答案|答案是(?:什么|多少)|题选(?:什么|哪个))[吧呗啊]?$`,
)
const TRANSLATE = /(?:翻译|翻|译)成(?:中文|汉语)[吧啊]?$|翻译(?:一下)?这[段篇]英[文语]/

export function detectDirectAnswerRequest(text: string, hasImage = false): DirectRequest | null {
  const said = simplified((text ?? '').trim())
  // A photo without a word is the commonest way to ask for an answer.
  if (!said) return hasImage ? 'answer' : null
  const clauses = said.split(/[，。！？；,!?;\s]/)
  if (clauses.some((clause) => TRANSLATE.test(clause))) return 'translate'
  return clauses.some((clause) => ANSWER.test(clause)) ? 'answer' : null
}
