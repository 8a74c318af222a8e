/** The one line that a model says about a pupil's questions, as it stands in a sentence of ours. */
import { isRefusal } from '../../common/replies/wrapping'
import { clipped } from '../../common/text/cut'
import { withoutSigns } from '../../common/text/signs'
import { inWords } from '../rich/inWords'

/** What the prompt has the model write where nothing can be told, and what is no sentence at all. */
const NOTHING = /^(?:暂?无|[{[].*)$/
const QUOTED = /^[「『“"]([^「」『』“”"]*)[」』”"]$/
const ENDING = /[。.！!？?；;、\s]+$/

/** `lead` is what the sentence around the gist says already. */
function cleanGist(reply: string, lead: RegExp, longest: number): string {
  if (isRefusal(reply)) return ''
  const text = withoutSigns(reply).replace(/^#+ /, '')
  const said = text.replace(ENDING, '').replace(QUOTED, '$1')
  const gist = said.replace(lead, '').replace(ENDING, '')
  // Half a formula would stay raw.
  return NOTHING.test(gist) ? '' : clipped(inWords(gist), longest)
}

export const cleanAskGist = (text: string): string =>
  cleanGist(text, /^[^，。]{0,4}主要(?:问的是|在问|围绕)[:：]?/, 60)

export const cleanQuizGist = (text: string): string => cleanGist(text, /^完成测验[:：]/, 160)
