/** Short utterances that are meant for the system instead of the tutor. */
import { MIC_NOTICE_PREFIX } from '../conversation/messages'

const SPEECH_PUNCT_RE = /[\s，。！？、,.!?…~·：:；;"'（）()\-—]/g

export const withoutPunctuation = (text: string): string => text.replace(SPEECH_PUNCT_RE, '')

/** As it is said where another dialect is spoken, and what it is elsewhere: 莫讲了, 等一哈. */
const DIALECT = Object.entries({
  莫: '别',
  甭: '别',
  哈子: '下',
  一哈: '一下',
  晓得: '知道',
  啥子: '啥',
  点儿: '点',
})

export const inStandard = (text: string): string =>
  DIALECT.reduce((said, [word, standard]) => said.replaceAll(word, standard), text)

/** They also say that something is done or not wanted. */
const DONE = '算了 可以了 行了 够了 不用了'.split(' ')
/** And these what a word means: "这个词用英语怎么说？" */
const MEANT = ['stop', '安静']

/** 别说了, 不用再讲, 停一下. */
const NOT_ON = '(?:不要|别|不用|不必)(?:再|继续)?'
const KNOWN = '我?(?:都|已经)?(?:知道|懂|会|明白|听懂)了'

/** What commands consist of: a text with anything else in it asks something. The first that fits counts. */
const PARTS = {
  stop_speech: `先别说了|安静(?:一?点|一下)?|嘘|小声一?点|静音|闭嘴|关掉?声音|停止(?:朗读|播放|语音)|${NOT_ON}(?:读|念|朗读|播放?|出声音?|说话|讲话|吵)(?:了|下去)*`,
  stop_output: `算了|可以了|行了|够了|停止(?:回答|输出)?|终止(?:回答)?|取消|stop|不想?听了|打住|${NOT_ON}(?:说|讲|问|回答|答|解释|继续|啰嗦)(?:了|下去)*|不想?问了|不用了|(?:可以)?(?:停|暂停|打断)(?:一?下来?|一停)?了?|稍?等我?(?:一?下+|一?会儿?|一?等)`,
  /** Whom it is said to, and how politely, changes no command. */
  beside: `${KNOWN}|ok(?:ay)?|[行好可]不[行好]|好[了吗]?|老师|请|麻烦|能不能|可不可以|可以吗|快点?|行吗|谢谢|[烦吵]死?了?|[啊嗯哎喂那就你先我吧呀哦嘛]`,
}
const PART = new RegExp(
  Object.entries(PARTS)
    .map(([kind, pattern]) => `(?<${kind}>${pattern})`)
    .join('|'),
  'gy',
)

export type StopCommand = 'stop_speech' | 'stop_output'

/** Of a single syllable recognition has to guess the character. */
const STOP_MISHEARD = /^[听挺庭亭廷婷]+$/

/** The commands that a text consists of; none when there is more in it. */
function commandsIn(text: string): { kind: string; word: string }[] {
  const said = inStandard(withoutPunctuation(text))
    .toLowerCase()
    .replace(/啦/g, '了')
    .replace(STOP_MISHEARD, '停')
  const parts = [...said.matchAll(PART)].map(({ 0: word, groups = {} }) => ({
    kind: Object.keys(PARTS).find((kind) => groups[kind] !== undefined)!,
    word,
  }))
  const isAll = parts.reduce((sum, { word }) => sum + word.length, 0) === said.length
  return isAll ? parts.filter(({ kind }) => kind !== 'beside') : []
}

/** `stop_output` ends the answer and its reading, `stop_speech` only the reading. */
export function matchStopCommand(text: string): StopCommand | undefined {
  const kinds = commandsIn(text).map(({ kind }) => kind)
  return (['stop_output', 'stop_speech'] as const).find((kind) => kinds.includes(kind))
}

const consistsOf = (text: string, words: readonly string[]) =>
  commandsIn(text).every(({ word }) => words.includes(word))

/** Whether a command would also answer a question of the tutor. */
export const isAlsoReply = (text: string): boolean => consistsOf(text, [...DONE, ...MEANT])

/** Whether a command says that there is no more to come. */
export const saysDone = (text: string): boolean => consistsOf(text, DONE)

/** What nobody means anything by. */
export const SOUNDS = '啊嗯呃唔哦噢喔昂唉哎诶欸咦哇嚯嘶哈哼嘿嗐吖呀哟喂呗咯呢吧啦咳'
const FILLERS = `${SOUNDS}哪吗`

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
