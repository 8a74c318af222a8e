/** What a pupil says while he is asked something that is no answer yet. */
import { withoutPunctuation } from './commands'

const words = (list: string) => new Set(list.split(' '))

const SOUNDS = /[啊嗯呃唔哦噢唉哎诶欸哈哼嘿嗐吖呀哟喂呗咯嘛呢吧啦额恩呵]/g
const PARTICLES = /[吧呢啦呀嘛]+$/
const PHRASES = /那个|这个|就是(?:说|那个)?|然后|所以说|怎么说/g

/** Said in passing by whoever thinks, but 这个 is also right for "this". Only who judges the answer can tell. */
const PERHAPS = words('马上 快了 思考 考虑 回忆 想 想想 想一想 看看 看一看 算算 算一算')
/** Ask the teacher for something, and may be the answer as well. */
const REQUESTS = words('什么 啥 重复 again pardon 等等 等一等 等一下 等一会儿 稍等')

const WHO = '(?:老师|那|先|再)*(?:你|请|麻烦你?)?(?:让|给|等|容)?我?(?:再|先|好好|还在|正在|还得|要|得|仔细)*'
const THINKING = new RegExp(
  `^(?:${WHO}(?:想一?想|想想看|想一?下|想一?会儿?|在?想(?:着呢?)?|思考一?下?|考虑一?下|看一?看|看一?下|算一?算|算一?下|回忆一?下|稍?微?等(?:一?等|一?下|一?会儿?)|稍等)` +
    '|你?等(?:我?一?(?:下|会儿?)|一?等我)|再?给我一?点儿?时间|先?别(?:急|催|说话|吵)|马上|快了|我?还?没有?想(?:好|出来))+$',
)
const AGAIN = new RegExp(
  '^(?:老师|对不起|不好意思|我)*(?:(?:你|请|麻烦|能不能|可不可以|能|可以|帮我|把|题目|问题|这题|这道题|刚才|刚刚|[慢大]声?一?点儿?说?)*(?:再|重新|重)(?:说|讲|读|念|问|来|重?复(?!习)|播)(?:一?[遍次下])?(?:题目|问题|这[道个]?题|刚才的?(?:题|话))?' +
    '|(?:刚才|刚刚)?没(?:有)?听(?:清楚?|见|到|懂|明白)(?:题目?|问题)?|(?:你|刚才|刚刚)*(?:问的?|说的?)(?:是|的是)?(?:什么|啥)(?:题目?|问题)?|(?:题目?|问题)是(?:什么|啥)|(?:什么|啥)(?:题目?|问题|意思)?|pardon|sayitagain|again(?:please)?)+(?:好吗|行吗|可以吗|吗|来着)?(?:老师)?$',
  'i',
)

/** A filler is never an answer, `perhaps` may be one. */
type Remark = 'filler' | 'perhaps' | 'thinking' | 'again'

/** Longer texts are answers, whatever they begin with. */
const LONGEST = 24

/** What an utterance says that is no answer yet but may be one, without the sounds around it. Said again, it is meant so. */
export function bareWord(text: string): string | undefined {
  const said = withoutPunctuation(text).toLowerCase().replace(SOUNDS, '')
  return said && (REQUESTS.has(said) || PERHAPS.has(said) || !said.replace(PHRASES, '')) ? said : undefined
}

/** What an utterance is besides an answer; nothing for an answer. */
export function remarkOf(text: string): Remark | undefined {
  const said = withoutPunctuation(text)
  if (said.length > LONGEST) return undefined
  const core = said.replace(PARTICLES, '')
  // Whoever hums before it is still looking for his words.
  if (PERHAPS.has(core) || (core && !core.replace(PHRASES, ''))) return 'perhaps'
  const rest = said.replace(SOUNDS, '').replace(PHRASES, '')
  // One particle alone may be what a sentence lacks.
  if (!rest) return core ? 'filler' : undefined
  if (THINKING.test(rest)) return 'thinking'
  return AGAIN.test(rest) ? 'again' : undefined
}
