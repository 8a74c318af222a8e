/** Short utterances that are meant for the system instead of the tutor. */
import { MIC_NOTICE_PREFIX } from '../conversation/messages'

const SPEECH_PUNCT_RE = /[\s，。！？、,.!?…~·：:；;"'（）()\-—]/g

export const withoutPunctuation = (text: string): string => text.replace(SPEECH_PUNCT_RE, '')

const words = (list: string) => new Set(list.split(' '))

/** They also say that something is done, or what a word means: "这个词用英语怎么说？" */
const ALSO_REPLIES = words('算了 可以了 行了 够了 stop 安静')

const STOP_OUTPUT_WORDS = words(
  '算了 可以了 行了 够了 停止 停止回答 停止输出 终止 终止回答 取消 stop 不听了 不想听了 打住',
)

const STOP_SPEECH_WORDS = words(
  '先别说了 安静 安静点 安静一下 嘘 小声点 静音 闭嘴 停止朗读 停止播放 停止语音',
)

const FILLERS = '啊嗯呃唔哦噢唉哎诶欸哈哼嘿嗐吖呀哟喂呗咯哪呢吗吧啦'

/** 别说了, 不用再讲, 停一下; a text with anything else in it asks something. */
const NOT_ON = '(?:不要|别|不用|不必)(?:再|继续)?'
const STOPS_OUTPUT = new RegExp(
  `^(?:${NOT_ON}(?:说|讲|回答|答|解释|继续)(?:了|下去)*|(?:可以)?(?:停|暂停|打断)(?:一?下来?|一停)?了?|等(?:一?下|一?会儿?|一?等))$`,
)
const STOPS_SPEECH = new RegExp(`^${NOT_ON}(?:读|念|朗读|播放?|出声音?|说话|吵)(?:了|下去)*$`)

export type StopCommand = 'stop_speech' | 'stop_output'

/** Whom it is said to, and how politely, changes no command. */
const ADDRESS =
  /^(?:ok|okay|[嗯啊哎喂那]|好了?|老师|请|麻烦|能不能|可不可以|快点?|你|先|我?(?:都|已经)?(?:知道|懂|会|明白|听懂)了|我)+|(?:[吧啊呀哦嘛]|老师|好吗|行吗|[行好可]不[行好]|可以吗|谢谢|我?(?:都|已经)?(?:知道|懂|会|明白|听懂)了)+$/gi

/** `stop_output` ends the answer and its reading, `stop_speech` only the reading. */
export function matchStopCommand(text: string): StopCommand | undefined {
  const said = withoutPunctuation(text).toLowerCase()
  if (said.length > 12) return undefined
  const core = said
    .replace(/啦/g, '了')
    .replace(ADDRESS, '')
    .replace(/^(.{2,4})\1+$/u, '$1')
  // A word said three times over is still that word.
  for (const word of [said, said.replace(/(.)\1+/gu, '$1'), core]) {
    if (STOP_SPEECH_WORDS.has(word) || STOPS_SPEECH.test(word)) return 'stop_speech'
    if (STOP_OUTPUT_WORDS.has(word) || STOPS_OUTPUT.test(word)) return 'stop_output'
  }
  return undefined
}

/** Whether a command would also answer a question of the tutor. */
export const isAlsoReply = (text: string): boolean =>
  ALSO_REPLIES.has(withoutPunctuation(text).toLowerCase().replace(ADDRESS, ''))

export function isFillerOnly(text: string): boolean {
  const said = withoutPunctuation(text)
  return said.length <= 2 && [...said].every((char) => FILLERS.includes(char))
}

export const micUnavailableText = (reason: string): string =>
  MIC_NOTICE_PREFIX +
  (/Permission|denied/.test(reason)
    ? '：系统拒绝了麦克风权限，请在 Windows 设置 → 隐私 → 麦克风中允许本应用。'
    : `：${reason}`)

/** A call is up or has ended, which a screen with a button for it says by that. */
export const isCallNotice = (notice: string): boolean => /实时通话已(接通|结束)/.test(notice)
