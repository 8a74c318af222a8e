/** What a whole utterance is when it says nothing of its own, and the notices of a call. */
import { lexicon, withGaps } from '../../common/text/lexicon'
import { MIC_NOTICE_PREFIX } from '../conversation/messages'

export const withoutPunctuation = (text: string): string => text.replace(/[^\p{L}\p{N}]/gu, '')

export type Kind = 'sound' | 'pause' | 'nod' | 'yes' | 'done' | 'thinking' | 'hush' | 'stop' | 'again'

/**
 * Beside each kind may stand those above it: 好的，别说了 is a command. What ends with `who` or `with` is a sentence, as is
 * whatever holds another word, or one under `-`: too much of it reaches the tutor rather than too little.
 */
const TABLE = `
sound     啊 嗯 呃 额 恩 唔 哦 噢 喔 昂 唉 哎 诶 欸 咦 哇 嚯 嘶 哈 呵 哼 嘿 嘻 嗐 吖 呀 哟 呗 咯 呢 咳 阿嚏
who       老师 我 你 都 就 那 请 了 吧 啦 嘛
pause     那个 这个 然后 就是 就是说 所以说
nod       好 好的 好吧 好嘞 行 ok okay 嗯嗯嗯 知道 明白 了解 原来如此 原来是这样 这样啊 是这样啊 收到 谢谢
yes       对 对的 是 是的 没错 可以 yes 会了 懂了 听懂了 没问题 都行 都好
with      先 再 还 在 去 要 想 说 讲 得 让 给 能 能不能 把 刚才 刚刚 这题 这道题 题目 问题 卷子 书 本子 下 下去 遍 次 下吗 遍吗 次吗 好吗 可以吗 行吗
with      麻烦 好了 太吵 好烦 烦死 自己做 自己来 自己想
done      算了 可以了 行了 够了 好了好了 好了，好了
thinking  怎么说 想想 想下 想会 想想看 在想 考虑下 思考下 回忆下 算算 算下 算了下 在算 看看 看下 找找 找下 拿下 没想好 没想出来 别急 别催 点时间
thinking  准备好 没准备好 准备下 开始背 开始了 开始了吗
thinking  休息 休息下 休息会 喝水 喝口水 上厕所 上个厕所 去厕所 马上回来 喝水吗 喝口水吗 上厕所吗 上个厕所吗 去厕所吗 休息会吗
hush      别读 别念 别播 别播放 别朗读 别出声 别出声音 别发出声音 别说话 别讲话 别吵 先别说了 安静 安静点 安静下 嘘 闭嘴 静音
hush      小声 小声点 小点声 声音小点 关掉 关掉声音 停止朗读 停止播放 停止语音
stop      停 停下 停下来 停止 停止回答 停止输出 暂停 终止 终止回答 取消 打住 stop
stop      别说 别讲 别问 别回答 别答 别解释 别啰嗦 不听 不想听 不问 不想问 不说 等 等下 等会 稍等 等下再说 等会再说
-         这个取消 那个取消
again     什么 啥 again pardon 再说 再讲 再读 再念 再问 再来 重说 重讲 重来 重复 没听清 没听清楚 没听见 没听到 没听懂
again     听不清 听不清楚 听不见 听不到 听不懂 大声点 声音太小 慢点 太快 问什么 问的什么 问的是什么 说什么 说啥 说的什么 什么意思 题目是什么 问题是什么
`
const KINDS = [...new Set(TABLE.match(/^\w+/gm))] as (Kind | 'who' | 'with')[]
const find = lexicon<Kind | 'who' | 'with'>(TABLE)

/** What the table has in fewer words, also of other dialects: 不用讲 is 别讲 there, and 等一哈 is 等下. */
const SAME: [RegExp, string][] = [
  // 不要了 may be said of a part of a text.
  [/不用了/g, '算了'],
  // Of a single syllable recognition has to guess the character.
  [/^[听挺庭亭廷婷]+\P{L}*$/u, '停'],
  [/(?:莫|甭|别|不[要用必])再?/g, '别'],
  [/一哈|哈子|一下/g, '下'],
  [/一?点儿?/g, '点'],
  [/一?会儿/g, '会'],
  [/(.)一\1/g, '$1$1'],
  [/一([遍次])/g, '$1'],
  [/晓得/g, '知道'],
  [/啥子/g, '啥'],
]

interface Utterance {
  /** None for a sentence. */
  kind?: Kind
  /** Its only word, said once or more, without the sounds and pauses around it: that may be an answer. */
  word: string
  /** Whoever hums before it is still looking for his words. */
  hums: boolean
}

export function utteranceOf(text: string): Utterance {
  const said = SAME.reduce((all, [words, same]) => all.replace(words, same), text)
  const parts = withGaps(said, find(said))
  const kinds = parts.length ? parts.map(({ kind }) => kind) : ['sound' as const]
  const last = kinds.includes('?') ? undefined : KINDS.findLast((kind) => kinds.includes(kind))
  const words = parts.filter(({ kind }) => kind === last || !/sound|pause/.test(kind))
  const [word = '', ...others] = new Set(words.map((part) => part.text.toLowerCase()))
  return {
    kind: last === 'who' || last === 'with' ? undefined : last,
    word: others.length ? '' : word,
    hums: kinds.includes('sound'),
  }
}

export type StopCommand = 'stop_speech' | 'stop_output'

export const micUnavailableText = (reason: string): string =>
  MIC_NOTICE_PREFIX +
  (/Permission|denied/.test(reason)
    ? '：系统拒绝了麦克风权限，请在 Windows 设置 → 隐私 → 麦克风中允许本应用。'
    : `：${reason}`)

/** A call is up or has ended, which a screen with a button for it says by that. */
export const isCallNotice = (notice: string): boolean => /实时通话已(接通|结束)/.test(notice)
