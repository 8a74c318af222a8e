/** Why a reading can't be heard, in the pupil's words. */
import { plainMessage } from '../bridge'
import { STOPPED_BY_PUPIL } from '../conversation/carriedPhotos'
import { reasonOf } from '../window/serviceFailures'
import { requestErrorText } from '../window/requestError'
import { isRefusal, keyToFill } from './hearing'

/** A text of drawings or signs only. */
export const NOTHING_TO_SAY = new Error('这里没有能念出来的文字')
export const NOT_PLAYED = new Error('声音没能放出来，看看音箱或耳机')

/** The pupil has stopped everything himself. */
export const isWanted = (reason: unknown): boolean => plainMessage(reason) === STOPPED_BY_PUPIL

export function silenceText(reason: unknown): string {
  if (reason === NOTHING_TO_SAY || reason === NOT_PLAYED) return `🔈 ${plainMessage(reason)}。`
  const missing = keyToFill()
  // Said during a talk, it takes the place of the notice that nobody is heard either.
  if (missing) return `🔈 我还念不出来，也听不见你说话：${missing}`
  if (isRefusal(reason)) return requestErrorText(reason)
  return `🔈 声音没有出来：${reasonOf(plainMessage(reason))?.told ?? '语音服务出了点问题，请过一会儿再试'}。先看文字吧。`
}
