/** Tells a text to learn from the lines around it that only say what to do with it. */
import { SUBJECT_NAMES } from '../../common/assignment/subjects'
import { isChinese } from '../../common/text/chinese'
import { lexicon } from '../../common/text/lexicon'
import { isWordEntry, WORD_ROW } from '../../common/text/wordEntry'

/** `do` is what is to be done, `beside` whatever else such a line may say. */
const wordsOf = lexicon<'do' | 'beside'>(`
  do 抄 抄写 抄背 写 书写 默 默写 背默 听写 背 背诵 会背 会默 会写 会认 读 读熟 朗读 熟读 拼读 认读 跟读 预习 复习 巩固 记住 组词 造句
  do 签字 签名 检查 抽查 小测 测验 考试 打卡 过关 录音 录像 录视频 上传 拍照 订正 圈出来 完成 作业
  do copy write read recite spell learn remember memorize memorise review practise practice dictation test quiz homework sign signature
  beside 请 要 要求 需 需要 必须 记得 注意 把 将 让 给 和 并 或 后 再 的 到 里 在 一起 认真 工整 督促 提醒 孩子 宝贝 同学 同学们 各位 大家 家长 爸爸 妈妈 老师
  beside 今天 明天 后天 今晚 明早 早上 晚上 早读 早读课 上课 下课 下节课 第#节课 周# 星期# 周末 周五前 回家 在家 群 群里 本子 本子上 抄写本 生字本 听写本
  beside 词语 生词 生字 字词 单词 词组 短语 句子 句型 课文 古诗 内容 意思 中文 英文 汉语 拼音 ${SUBJECT_NAMES.join(' ')} 课 以上 以下 上面 下面 下列 这些 本课 全部 所有
  beside 每 每个 每词 每字 每行 每样 各 一个 一词 一字 #遍 #次 #行 #个 #页 第#课 第#单元 第#页 unit# 不会 错 错的 词 字
  beside please the these those this that following above below all each every new word words phrase phrases sentence sentences text list unit lesson
  beside and then or for to by on in into at of with your you it them will be have is are there we a an after before next class today tonight tomorrow
  beside monday tuesday wednesday thursday friday heart once twice times time one two three four five # parent parents parent's ask aloud loudly carefully down out book notebook meaning meanings chinese english
`)

/** Whether a line holds such words and nothing else, as ‹每个抄三遍，明天听写› does. ‹write 写› is to be learnt itself. */
export function isTask(line: string): boolean {
  if (isWordEntry(line) || WORD_ROW.test(line.trim())) return false
  const words = wordsOf(line)
  const rest = words.reduceRight(
    (left, { text, at }) => left.slice(0, at) + left.slice(at + text.length),
    line,
  )
  const kinds = new Set(words.map(({ kind }) => kind))
  return kinds.size === 2 && (words.length > 3 || isChinese(line)) && !/[\p{L}\p{N}]/u.test(rest)
}

/** The text without such lines at its top and bottom; within it they are a part of it. */
export function withoutTasks(text: string): string {
  const lines = text.split('\n')
  const isText = (line: string) => !!line.trim() && !isTask(line)
  const first = lines.findIndex(isText)
  return first < 0 ? text : lines.slice(first, lines.findLastIndex(isText) + 1).join('\n')
}
