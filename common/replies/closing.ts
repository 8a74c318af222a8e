import { simplified } from '../text/simplified'

/**
 * What a model says below the text that was asked for: it offers more, wishes well or speaks of its work. Letters,
 * riddles and notices end in such sentences too, so that a text which itself turns to its reader keeps all but those
 * that only a reader of photos and pages would say.
 */

/** What a study assistant works at, and what somebody may still need of it. */
const WORK =
  /[题译诗词句字讲练拍页]|图片|照片|解释|解析|解答|批改|检查|核对|改正|更正|订正|修改|调整|补充|背[诵课书一]|[再来]背|默写|默背|朗读|读[给一]|考考|拼音|注释|赏析|分析|总结|概括|归纳|整理|介绍|了解|复习|交流|提示|例子|重点|提纲|文本|排版|意思|语法|错别|[课作]文|作业|笔记|[全原]文|测验|表格|文档|导图|卡片|清单|计划|列出|附上|需要.{0,4}答案|识别|内容|格式|版本|详细|更多|其[他它]|别的|问题|提问|疑问|困难|[不没][看听读]?懂|不会|不明白|不清|遗漏|漏[掉了]|错误|出错|写错|有误|[做帮].{0,4}什么|什么.{0,4}[做帮]|帮助|帮忙|需要?的?话?[，,]|有需要/

const THEN = '^(?:请问|那么?|接下来|下一步|[，,]|还|[你您]|如果?|若|要是)*'
const MAY = '(?:需要|要不要|需不需要|用不用|是否(?:需要|要)?|要|(?:想不想|想|希望)[让听要]?)'
const TELL = '(?:(?:告诉|问|叫|找|联系|发给|拍给|传给|背给)我|[跟和]我[说讲])'
/** Somebody offers to do more: the questions of an exercise speak to the pupil too, but not of what "I" could do. */
const OFFERS = new RegExp(
  [
    // 需要我帮你翻译吗？ 你想让我出题，还是讲解？
    `${THEN}${MAY}我(?![的们])`,
    `${THEN}(?:需要.*吗|是否需要|要不要(?:我们|一起|来|听我))`,
    '^还有.*要我|^要不[，,]?我',
    // 我还可以帮你做成卡片。 如果还想了解作者，我可以介绍一下。
    '^我[也还再]?可以.*[你您]',
    '我来?帮[你您]',
    '^(?:如果?|若|要是|有)?(?:[你您]|还想|需要?).*[，,]我们?[也还再]?(?:可以|能)',
    '^(?:如果?|若|要是).*[，,]我再.*[你您]',
    // 如果还有不懂的地方，随时问我。
    `^(?:如果?|若|要是|还?有|任何|需要?|哪|对).*(?:${TELL}|随时|尽管|回复[“"])`,
    `(?:随时|尽管|欢迎|可以|直接|记得).{0,4}${TELL}`,
    '(?:随时|尽管|欢迎)(?:继续|直接|及时|再|向我|欢迎|[你您])*来?(?:提问|提出|指出|问|联系|交流)',
  ].join('|'),
)
/** These say enough by themselves. */
const COURTESY = new RegExp(
  [
    `${THEN}(?:需要|是否需要|[想希]望?让)我(?![的们]).*吗`,
    '有什么(?:可以|能|要)我?帮',
    '^希望(?:这|以上|本|我的)?[些份个次]?(?:内容|文字|结果|转写|识别|整理|讲解|解答|回答|点评|总结|图片){0,2}[对能].{0,12}(?:帮|有用|满意)',
    '^祝[你您愿].{0,4}(?:学习|背)',
    '^(?:那?我们)?(?:来|再|接着)?继续下一[题道页张]',
    '^[你您]?(?:还?想|要不要|愿意).{0,6}再试.*[吗？?]',
    // No text speaks of its own transcription.
    '转写|识别(?:错误|有误|到的|结果|吗)|(?:照片|图片)识别|继续发[图照]|[看照]原图|原图查看',
    '^(?:以上|上面|上述)(?:就?[是为]|内容|文字).{0,40}(?:内容|文字|结果|正文|全文|原文|文本)',
    '^(?:以上|图片中的|图中的?)?(?:内容|文字|正文)已经?(?:全部|完整|按|为[你您]|整理|提取)',
    '^请.{0,4}对照(?:课本|原.).{0,4}核对|^请核对以上',
    '(?:注|备注|说明)[:：].{0,30}(?:忽略|批注|推测)',
    // 可以重新拍一张。 你可以继续上传其他页面。
    '(?:请|建议|最好|麻烦|可以|的话).{0,4}(?:重新?拍|补拍|[再补](?:拍|发|传)一|(?:重新|再|继续)上传)',
    '^[你您]?可以把.{0,8}(?:页|图|照片|张).{0,4}(?:发|拍|传)给我',
    '^(?:would you like|do you (?:need|want)|shall i|i can also) (?:me to |make |a )?(?:translat|explain|summar|quiz)',
    '(?:let me know|feel free|tell me) ?.*\\bif you (?:need|have|want|would)|^if you (?:need|have|want).*(?:let me know|tell me|ask me)',
    '^is there anything else i can|^(?:i )?hope (?:this|it|that) (?:is|was|helps?)\\b',
  ].join('|'),
  'i',
)
/** Whoever asks for an answer that he has himself sets a riddle. */
const RIDDLE = /猜|谜|[你您]知道|知道答案/
const isOurs = (sentence: string) =>
  !RIDDLE.test(sentence) && (COURTESY.test(sentence) || (OFFERS.test(sentence) && WORK.test(sentence)))
const CHEER = /^(?:加油|好的)/

/** Only whoever was asked about a page speaks of this. */
const OF_THE_PAGE =
  /翻译|译文|解析|解答|讲解|背诵|提纲|这[首篇段]|图[片中]|转写|识别|批改|拼音|注释|赏析|逐[句题字段]|重新?拍|补拍|translat/i

/** Letters, speeches, notices, riddles. */
const TURNS_TO_READER =
  /(?:亲爱|尊敬|敬爱)的|[你您]好|大家好|各位|同学们|小朋友|家长|欢迎|一封信|通知|启事|公告|海报|倡议|邀请|留言|谜|猜|\bdear\b/i
/** 我的学习方法 */
const ADVISES = /怎[样么]|如何|教你|技巧|方法|办法|经验|建议|[秘妙][诀招]|窍门/
const TITLE = /^\s*[^\n，。]{1,20}\n/
/** 李华同学： */
const ADDRESSED = /^\s*[^\n，。：:]{1,12}[：:]\s*\n/
const QUOTED = /[“"「『][^”"」』\n]{0,200}[”"」』]/g
/** A page to be filled in speaks to the pupil, too, but says no farewell. */
const EXERCISES = /_{3}|[（(][ \u3000]{1,20}[)）]|\[(?:学生手写|批改)\]|[（(]\s?\d{1,3}\s?分\s?[)）]/

function turnsToReader(text: string): boolean {
  if (EXERCISES.test(text)) return false
  const told = text.replace(QUOTED, '')
  return (
    TURNS_TO_READER.test(told) ||
    (ADDRESSED.test(told) && /[我你您]/.test(told)) ||
    ADVISES.test(told.includes('我') ? told : (TITLE.exec(told)?.[0] ?? ''))
  )
}

const LONGEST = 300
const BREAK = /^\s*(?:[-*]{3,9}|`{3,}|~{3,})?\s*$/
const ITEM = /^\s*(?:[-*•+]|\d{1,2}[.、)])\s?/
const FRAME = /^[\s*_（(>]+|[\s*_）)]+$|\p{Extended_Pictographic}\uFE0F?/gu

/** All sentences of the lines are a model's own. */
export function isClosing(given: readonly string[]): boolean {
  const lines = given.map(simplified)
  // What it could do may stand in a list.
  const said = lines.filter((line, at) => at === 0 || !ITEM.test(line) || !/[:：]\s*$/.test(lines[0]!))
  const sentences = said.flatMap((line) => line.replace(FRAME, '').match(/[^。！!？?]+[。！!？?]*/g) ?? [])
  const plain = sentences.map((sentence) => sentence.replace(FRAME, '')).filter(Boolean)
  return plain.some(isOurs) && plain.every((one) => isOurs(one) || CHEER.test(one))
}

/** The text without the sentences that a model put below it. */
export function withoutClosing(text: string): string {
  const lines = text.slice(-LONGEST).split('\n')
  // A line that begins before the last characters is longer than any offer.
  const first = text.length > LONGEST ? 1 : 0
  const paragraph = lines.findLastIndex((line) => BREAK.test(line)) + 1
  for (const at of new Set([paragraph, lines.length - 1])) {
    const said = lines.slice(at)
    const own = text.slice(0, text.length - said.join('\n').length).trimEnd()
    // Behind a colon somebody of the text speaks.
    if (at < first || !own || /[:：]$/.test(own) || !isClosing(said)) continue
    if (OF_THE_PAGE.test(simplified(said.join(''))) || !turnsToReader(own)) return own
  }
  return text
}
