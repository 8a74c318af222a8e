/*
 * Checks which questions of a bag the pupil's words point at, and what the tutor's prompt then
 * holds. The first test gives askedItems the present turn together with the earlier ones. The
 * second goes the whole way from bagRecord through bagMaterial and `complete` to materialPrompt,
 * and so it alone needs a bridge that answers with homework.
 */
import { expect, it } from 'vitest'
import type { AskBagItem } from '../../common/records/study'
import { afterTalk } from '../ask/asked'
import { materialPrompt } from '../ask/materialPrompt'
import { fakeBridge } from '../bridge'
import { askedItems, bagMaterial } from './material'
import { bagRecord } from './record'

const item = (text: string, assignmentId?: string): AskBagItem => ({
  ...{ id: text, text, subject: '', source: '', createdAt: 1, state: 'open', assignmentId },
})
/**
 * ‹影响› is also part of ‹辛亥革命：影响›, so place 2 is found only because the longest text is tried
 * first.
 */
const BAG = [
  item('他为什么说谎', 'story'),
  item('影响', 'history'),
  item('辛亥革命：影响', 'history'),
  item('图里的箭头是什么意思', 'deleted'),
  item('什么是质数'),
]

it.each([
  ['帮我讲讲《全部 疑问袋》里的「辛亥革命：影响」，我有点没懂。', [2]],
  ['他为什么说谎啊', [0]],
  ['第二条讲讲', [1]],
  ['最后一个', [4]],
  ['他为什么说谎 / 没听懂，再讲一遍', [0]],
  ['他为什么说谎 / 那第3题呢', [0]],
  ['他为什么说谎 / 下一条', [1]],
  ['他为什么说谎 / 把袋子里这些疑问挨个讲一遍', [0, 1, 2, 3, 4]],
])('knows which questions are asked about: %s', (said, expected) => {
  const turns = said.split(' / ')
  expect(askedItems(BAG, afterTalk(turns.at(-1)!, turns.slice(0, -1)))).toEqual(expected)
})

const story = `狼来了。${'孩子又喊了一声。'.repeat(20)}`
const homework = [
  { id: 'story', title: '课外阅读', content: `【第 1 页】\n${story}\n1. 他为什么说谎` },
  // Its photos aren't read yet.
  { id: 'history', title: '近代史', content: '' },
]
const promptFor = async (question: string) => {
  const material = bagMaterial(bagRecord('', BAG)!, question)
  return materialPrompt((await material.complete?.()) ?? material, { subject: '综合', title: '全部 疑问袋' })
}

it('brings the homework that a question speaks of, and asks for the page where there is none', async () => {
  fakeBridge({
    // Unknown ids are left out: `deleted` brings an empty list, and `history` a blank content that
    // is dropped, so both fall back to the bag alone.
    listAssignmentBriefs: (ids) => Promise.resolve(homework.filter(({ id }) => ids.includes(id)) as never),
  })
  const told = await promptFor(afterTalk('为什么呢', ['帮我讲讲「他为什么说谎」，我有点没懂。']))
  expect(told).toContain(
    `【作业《课外阅读》的原文】（疑问袋里第 1 条就是在这里攒下的）\n【第 1 页】\n${story}`,
  )
  expect(told).toContain('5. 什么是质数')
  for (const question of ['影响', '图里的箭头是什么意思', '什么是质数']) {
    const prompt = await promptFor(question)
    expect(prompt).toContain('资料里没有原文')
    expect(prompt).not.toContain('狼来了')
  }
  fakeBridge(null)
})
