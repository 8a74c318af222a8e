/** What the tutor gets with a question about the bag: the questions in it, and the homework that they speak of. */
import type { AssignmentBrief } from '../../common/records/assignment'
import type { AskBagItem } from '../../common/records/study'
import { askedOn, turnsOf } from '../ask/asked'
import { ASK_BAG_KEY, fitMaterial, type PageMaterial } from '../ask/material'
import { tidyMaterialText } from '../ask/materialText'
import { bookTitle } from '../assignment/bookTitle'
import { bridge } from '../bridge'
import { mentionedIn } from '../question/question'
import type { BagRecord } from './record'

const HINT = [
  '疑问袋里只有学生攒下的疑问，没有解答。',
  '不看原文也说得清的（一个概念、一条规则、一种方法），用你自己的知识讲明白，绝不说"这一页没写"。',
].join('')
const WITH_TEXT = `${HINT}说到某篇文章、某道题的，照作业原文讲。他说"第几条"是数疑问袋里的，说"第几题"是数作业原文里的。`
const WITHOUT_TEXT = `${HINT}说到某篇文章、某道题或某张图的，资料里没有原文。`

/** All homeworks together, and the least that is worth sending of one. */
const HOMEWORK_MAX = 12_000
const HOMEWORK_MIN = 2000

const WHOLE_BAG = /(?:这些|所有|全部)疑问|挨个/

/** The places in the bag of those that are asked about, by their words or as ‹第二条› and ‹下一个›; all where none is. */
export function askedItems(items: readonly Pick<AskBagItem, 'text'>[], question: string): number[] {
  const longest = items
    .map(({ text }, at) => ({ text: text.trim(), at }))
    .sort((a, b) => b.text.length - a.text.length)
  const said = turnsOf(question)
  const turns = said.slice(said.findLastIndex((turn) => WHOLE_BAG.test(turn)) + 1).map((turn) => {
    const named = longest.find(({ text }) => text && turn.includes(text))
    if (named) return `第 ${named.at + 1} 条`
    // ‹第三题› is one of the homework.
    return turn.includes('题') ? '' : turn
  })
  const list = items.map((_, at) => `${at + 1}. 疑问`).join('\n')
  const found = mentionedIn(list, turns).names.map((name) => Number(/\d+/.exec(name)) - 1)
  return found.length ? found : items.map((_, at) => at)
}

export function bagMaterial({ items, content }: BagRecord, question?: string): PageMaterial {
  const head = { key: ASK_BAG_KEY, icon: '👜' }
  const bag = { ...fitMaterial({ ...head, label: '疑问袋' }, content, question), hint: WITHOUT_TEXT }
  if (!question) return bag
  const asked = askedItems(items, question).filter((at) => items[at]!.assignmentId)
  const ids = [...new Set(asked.map((at) => items[at]!.assignmentId!))].slice(0, HOMEWORK_MAX / HOMEWORK_MIN)
  if (!ids.length) return bag

  const textOf = ({ id, title, content }: AssignmentBrief, budget: number) => {
    const own = asked.filter((at) => items[at]!.assignmentId === id)
    const text = tidyMaterialText(content)
    const { words, spans } = askedOn(text, question)
    // He may have marked it on that very page.
    const marked = own.flatMap((at) => askedOn(text, `「${items[at]!.text}」`).spans)
    const about = [...own.map((at) => items[at]!.text), words].join('\n')
    return [
      `【作业${bookTitle(title)}的原文】（疑问袋里第 ${own.map((at) => at + 1).join('、')} 条就是在这里攒下的）`,
      fitMaterial({ ...head, label: '' }, text, about, budget, [...spans, ...marked]).text,
    ].join('\n')
  }
  return {
    ...bag,
    complete: async () => {
      const homework = (await bridge.listAssignmentBriefs(ids)).filter(({ content }) => content?.trim())
      if (!homework.length) return bag
      const texts = homework.map((one) => textOf(one, Math.floor(HOMEWORK_MAX / homework.length)))
      const text = fitMaterial({ ...head, label: '作业原文' }, texts.join('\n\n'), '', Infinity)
      return { ...text, open: { ...bag, hint: WITH_TEXT } }
    },
  }
}
