import { kindsIn, lexicon, rules } from '../text/lexicon'
import { simplified } from '../text/simplified'

/**
 * What a model says below the text that was asked for: it offers more, wishes well or speaks of its work. Letters,
 * riddles and notices end in such sentences too, so that a text which itself turns to its reader keeps all but those
 * that only a reader of photos and pages would say.
 */

/**
 * What the words of a sentence are there for. Those under `~` say nothing; `shall` asks whether the speaker is to do
 * something, which no exercise does, `work` is what a study assistant works at, and `need` why somebody may ask him again.
 */
const find = lexicon(`
~      请问 那么 那 接下来 下一步 另外 还 也 你 您 先 就 都 吧 呢 啊 呀 哦 哈 啦 现在 继续 再 对你 对您 对你的学习 的 能 够 有所 有 所 其他 别的
~      加油 好的 不过 ，供参考 请查收 请核对 请注意
-      有人 有一 所有 所以 有的 有时 有趣
shall  需要我 需不需要我 要不要我 用不用我 是否要我 是否需要我 想让我 想要我 想不想让我 愿意让我 希望我 想听我 想不想听我
shall  要不我 要不，我 要不要听我 要不要来 要不要一起 要不要我们
-      需要我们 需要我的 希望我们 希望我的
me     要我
-      要我们 要我的 只要我 不要我 重要我
want   需要 需不需要 要不要 是否需要 想不想 想要 如需 若需 还要
-      需要的是 需要注意 不需要
like   想看 想听 想继续 你愿意 您愿意
if     如果 如 若 要是 任何 哪里 有什么 有其他 有需要 还有 的话 有哪里
-      如下 如此 如何
i      我可以 我还可以 我也可以 我还能 我也能 我能 我再 我来 我可以再 我们可以 我马上 我可以继续 我会马上 我会重新 我会继续
for    帮你 帮您 给你 给您 为你 为您 陪你 陪您 带你 带您 提示你 帮到你 帮到您 帮到 帮上
tell   告诉我 问我 叫我 找我 联系我 与我联系 跟我说 和我说 跟我讲 发给我 拍给我 传给我 背给我 说一声 尽管说 回复
-      告诉我们 办公室找我
open   随时 尽管 欢迎
speak  提问 来提问 提出 指出 指正 交流
wish   希望 希望我的回答 希望我的讲解 希望这个回答 希望这些内容 希望这 希望以上内容 希望以上
work   翻译 译文 译成 白话 解释 解析 解答 讲解 讲讲 讲一讲 讲一下 讲一遍 讲得 再讲 接着讲 讲题 讲哪 介绍 了解 分析 赏析
work   批改 检查 核对 改正 更正 订正 修改 改成 调整 补充 拼音 标注 标出 注释 总结 概括 归纳 整理 列出 附上 处理 导出 制作 打印
work   背诵 背熟 背一背 背一遍 背课文 默写 朗读 读一遍 复习 考考你 考你 考考 测验 学习
work   意思 语法 生字 生词 字词 词语 错别字 诗句 古诗 首诗 段话 段文字 课文 作文 作业 题 题目 例子 重点 全文 原文 范文
work   笔记 提纲 清单 表格 文档 导图 卡片 计划 格式 版本 排版 答案解析 参考答案 需要答案 做什么 做些什么 做点什么
work   详细 更多
useful 有帮助 有所帮助 有用
help   帮助
need   需要帮助 有问题 有疑问 问题 疑问 疑惑 困难 不懂 没懂 没看懂 不会 不明白 不清楚 看不清 不认识
need   遗漏 错漏 疏漏 有误 错误 出错 写错 错的地方 识别错 错字
page   图片 照片 图中 这页 下一页 下一张 第二页 其他页
do     请 建议 最好 可以 麻烦 方便的话
photo  重新拍 重拍 补拍 再拍一张 再拍一次 重新上传 继续上传 再上传 继续发图 补发
ours   转写 识别错误 识别有误 识别到的 识别结果 图片识别 照片识别 需要识别 为推测
ours   这首诗的全文 这篇课文的全文 已忽略手写 已忽略批注 继续下一题 想再试一次吗 要不要再试试
ours   祝你学习 祝您学习 祝你背诵 背诵加油 祝你早日背熟 原图查看 对照课本核对 对照原文核对 已全部提取 已按原文 已按照图片
above  以上是 以上就是 以上为 以上内容
all    全部 内容 文字 全文 正文 文本
q      吗
`)

/** 需要我帮你翻译吗 is "shall for work q", 如果还有不懂的地方，随时问我 "if need ? open tell". */
const OURS = rules(`
^ shall … work/need/q
^ me for
^ me … q
if … me … q
^ want … work/need/help … q/tell
if i $
if open tell
^ open do tell
if … shall
if … for … q
if … work/all/need/help … tell/open
if … need … i for
^/if want/like … i … work
^/if want/like … work … i
if … i for … work
^ do/tell … i for … work
^ i … for … work
^ i … work … for
^ need … tell/open
open speak
if page tell/do/open/want
^ wish useful/for
do photo
ours
^ above … page … all
^ above … page work
`)
const ENGLISH =
  /^(?:would you like|do you (?:need|want)|shall i|i can also) (?:\w+ ){0,3}(?:translat|explain|summar|quiz|pinyin)|^(?:please )?(?:let me know|feel free|tell me).*\b(?:if you (?:need|have|want|would)|(?:page|photo|image)s?\b)|^if you (?:need|have|want|would).*(?:let me know|tell me|ask me)|^is there anything else i can|^(?:i )?hope (?:this|it|that) helps[.!]*$/i

/** Whoever asks for an answer that he has himself sets a riddle, and a line behind a dash is somebody's in a dialogue. */
const OWN = /猜|谜|[你您]知道|知道答案|^[—–“「『\d]|(?:如果|要是)我/

function isOurs(sentence: string): boolean {
  if (OWN.test(sentence)) return false
  const kinds = kindsIn(sentence, find(sentence))
  return ENGLISH.test(sentence) || OURS.some((rule) => rule.test(kinds))
}
/** Said beside an offer. */
const CHEER = /^(?:加油|好的|还有[^，]{0,12}吗|(?:[你您]看)?这样写?可以吗)/

const isEnglish = (text: string) => /[a-z]/i.test(text) && !/\p{Script=Han}/u.test(text)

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
    ADDRESSED.test(told) ||
    ADVISES.test(told.includes('我') ? told : (TITLE.exec(told)?.[0] ?? ''))
  )
}

const LONGEST = 300
const BREAK = /^\s*(?:[-*]{3,9}|`{3,}|~{3,})?\s*$/
const ITEM = /^\s*(?:[-*•+]|\d{1,2}[.、)])\s?/
const SENTENCE = /[^。！!？?…～\p{Extended_Pictographic}]+[。！!？?…～\p{Extended_Pictographic}\uFE0F]*/gu
const FRAME = /^[\s*_（(>]+|[\s*_）)]+$|\p{Extended_Pictographic}\uFE0F?/gu

/** All sentences of the lines are a model's own. */
export function isClosing(given: readonly string[]): boolean {
  const lines = given.map(simplified)
  // What it could do may stand in a list.
  const said = lines.filter((line, at) => at === 0 || !ITEM.test(line) || !/[:：]\s*$/.test(lines[0]!))
  const sentences = said.flatMap((line) => line.match(SENTENCE) ?? [])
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
    const above = own.slice(own.lastIndexOf('\n') + 1)
    // Behind a colon somebody of the text speaks, and a heading has a text below it.
    if (at < first || !own || /[:：]$|^#{1,6} /.test(above) || !isClosing(said)) continue
    const offer = said.join('')
    // An English text may end in any of the English sentences.
    const isLikeOwn = isEnglish(offer) && isEnglish(above)
    if (OF_THE_PAGE.test(simplified(offer)) || !(isLikeOwn || turnsToReader(own))) return own
  }
  return text
}
