import { kindsIn, lexicon } from '../text/lexicon'

/** What the check of copied text says in its own words: that something is wrong, or that nothing is. */

/** What the words of a remark are there for. Those under `~` say nothing about right and wrong. */
const find = lexicon(`
~      本页 这页 这一页 本次 这次 整页 全页 全文 整篇 全篇 全部 所有 抄写 书写 内容 页面 检查 核对 完毕 结果 发现 出现 找到 看到 见到 见 找 到 出
~      一处 一个 一个字 一点 任何 什么 哪里 别的 明显 可以 值得 的 地方 之处 处 个 数 项 字 词 字词 有 也 都 了 是 或 和 哦 呢 found detected
~      很好 真好 很棒 真棒 太棒 非常好 不错 继续保持 继续加油
none   没有 没 无 暂无 未 并无 并没有 零 0 不存在 no not zero
fault  错误 错 错别字 错字 别字 错处 错漏 错抄 抄错 写错 出错 问题 毛病 漏项 漏抄 漏写 漏掉 漏字 漏 遗漏 疏漏 多抄 少抄 多字 少字 缺漏 瑕疵 不足 缺点 挑剔 纰漏 差错
fault  失误 出错误 不规范 涂改 error errors mistake mistakes
free   不用 不必 不需要 无需 无须
need   需要 要
change 订正 改正 修改 更正 纠正 改
good   无误 正确 全对 全部对 抄对 写对 做对 对 一致 相符 一样 一模一样 准确 一字不差 一字不漏 无可挑剔 完美 符合要求 nothing none n/a correct all
only   空 空白
but    # 除 除了 大部分 多数 大多 基本 其余 其他 其它 不 没有全部 没有完全 没有全对 没有都 没全 没有一致 没对 应 应该 应为
`)

/**
 * The whole clauses that say that nothing is wrong. One stretch of other words may stand in them (`?`), but behind 没有 only
 * such as lead to the fault: 没有空两格 is one.
 */
const NOTHING = new RegExp(
  `^ \\^ (?:${[
    // 没有错别字, 没有需要注意的错误, 书写正确无错误
    '(?:\\? )?(?:good )*(?:none (?:need )?(?:\\? )?(?:fault )+)+(?:good )*',
    // 错别字：无, 错别字 0 个漏项 0 个
    '(?:fault )+(?:\\? )?none (?:fault (?:\\? )?none )*',
    // 不用订正, 没有要改的地方
    '(?:\\? )?(?:free|none need) change ',
    // 每个字都正确
    '(?:\\? )?(?:good )+',
    // 无, 空, ——
    'none |only |',
  ].join('|')})\\$ $`,
)
/** 没有抄题目, and the kind behind an error: 没有写拼音（漏项）. */
const FAULTY = /^ \^ (?:none \? |(?:fault )+\$ )/

const kindsOf = (clause: string): string => {
  const text = clause.replace(/\s?(\d)\s?/g, '$1')
  return kindsIn(text, find(text)).replace(/(?:\? )+/g, '? ')
}

/** Whether a clause says that nothing is wrong, and nothing else. */
const deniesAll = (clause: string): boolean => !/[「“"→]/.test(clause) && NOTHING.test(kindsOf(clause))

const FAULT_SAID = new RegExp(
  [
    '→|(?:写|拼|抄|当)成|成了「|[写抄拼]错|错[写抄成]|弄?混了|颠倒|应(?:该|当)?(?:是|为|写|改)|[一两二三四五六七八九十几\\d]\\s?处',
    '漏[了抄写掉]|[少丢][了抄写]|缺[少抄写]|多[写抄]|忘[了记]|没有?(?:空|[写抄]完)',
    '涂改|潦草|不(?:够|太)?(?:工整|整洁|规范|端正)|封了?口',
    '订正(?:$|一下|吧|哦)|改(?:正|过来|一下)|需要改|要注意|记得把|只[写抄]',
  ].join('|'),
  'g',
)
/** Speaks of a fault only where the work is meant: 照片拍得有点斜，但内容都看得清. */
const DOUBT_SAID = /看不清|缺了|没法|无法|太暗|模糊|挡住|歪|基本|个别|但|不过|只是|可惜/g
const OF_THE_PHOTO = /照片|图片|镜头|拍[得摄]|光线|反光|阴影|手指/
/** A whole piece of the page that nobody could read may hold anything. */
const PIECE_UNREAD = /[行段页][^，,]{0,6}(?:看不清|没法|无法|挡住)/

const DENIED = /(?:没有?|未|无|不需?要|不用|不必|别|避免|防止|上次)[^，,]{0,8}$/
const DENIED_AFTER = /^[^，,]{0,8}[都也](?:没|无)/

const isSaid = (clause: string, words: RegExp): boolean =>
  [...clause.matchAll(words)].some(
    ({ 0: said, index }) =>
      !DENIED.test(clause.slice(Math.max(0, index - 12), index)) &&
      !DENIED_AFTER.test(clause.slice(index + said.length, index + said.length + 12)),
  )

const clausesOf = (text: string): string[] =>
  text.split(/[，,。；;！!（）()]|\.\s/).filter((clause) => clause.trim())

/** Whether a text says that nothing is wrong, and names nothing that is. */
export function saysNothingWrong(text: string): boolean {
  const clauses = clausesOf(text)
  const others = clauses.filter((clause) => !deniesAll(clause))
  const isWrong = (clause: string) => /[「→]/.test(clause) || FAULTY.test(kindsOf(clause))
  return others.length < clauses.length && !others.some(isWrong) && !namesFault(text)
}

/** Whether a text speaks of a mistake, and not of its absence. */
export const namesFault = (text: string): boolean =>
  text.split(/[。！!；;]/).some((sentence) => {
    const clauses = clausesOf(sentence).filter((clause) => !deniesAll(clause))
    if (clauses.some((clause) => isSaid(clause, FAULT_SAID))) return true
    return OF_THE_PHOTO.test(sentence)
      ? PIECE_UNREAD.test(sentence)
      : clauses.some((clause) => isSaid(clause, DOUBT_SAID))
  })
