import { beforeEach, expect, test, vi } from 'vitest'
import type { KbEntry, KbMergeOptions, KbMergeResult } from '../../common/records/study'
import { ops, setAbortReason, stopByReqIds } from '../operations/ops'
import { resolvePrompt } from '../settings/resolvePrompt'
import { loadKb, removeKb, upsertKb } from '../store/knowledge'
import { openTestBed, type TestBed } from '../testing/testBed'
import { page } from '../testing/testPage'
import { registerKnowledgeChannels } from './channels'

// Vitest hoists this call above the imports, so the modules loaded by them already get the
// replaced electron. The factory imports its helper itself for the same reason.
vi.mock('electron', async (original) => (await import('../testing/testPage')).withPage(original))
registerKnowledgeChannels()

const MAP = '# 数学\n## 方程\n- 移项要变号'
const REPLY = `好的：\n\`\`\`markmap\n${MAP}\n\`\`\``

const entry = (period: string, knowledgeMap: string, subject = '数学'): KbEntry => ({
  id: `kb-${period}${subject}`,
  subject,
  scope: 'day',
  period,
  title: '练习',
  sourceIds: [`a${period}`],
  knowledgeMap,
  lessonPlan: '',
  createdAt: 1,
})

let bed: TestBed
beforeEach(async () => {
  bed = await openTestBed()
  await upsertKb(entry('2026-03-02', '- 方程'))
  await upsertKb(entry('2026-03-04', '- 移项'))
  await upsertKb(entry('2026-03-05', '- 密度', '物理'))
})
const merge = (options: KbMergeOptions = {}, reqId = 'm1') =>
  page.ask('kb:merge', reqId, options) as Promise<KbMergeResult>
/**
 * The fixtures all have the scope day, so whatever is left was made by a merge.
 */
const merged = () => loadKb().filter(({ scope }) => scope !== 'day')
const week = { subject: '数学', from: '2026-03-02', to: '2026-03-08' }

test('the days of a subject become one map, which replaces the one before', async () => {
  bed.chat.when('', { text: REPLY, piece: 10 })
  const { entry, used, dropped } = await merge(week)
  // Only the two maths days fall under the subject. The stored map is the content of the fence,
  // without the greeting before it.
  expect([used, dropped, entry.knowledgeMap]).toEqual([2, 0, MAP])
  const [{ messages, ...sent }] = bed.chat.asks as [(typeof bed.chat.asks)[0]]
  expect(messages).toEqual([
    { role: 'system', content: resolvePrompt('kb.merge') },
    {
      role: 'user',
      content:
        '这是【数学】在 2026-03-02 ~ 2026-03-08 这段时间里的知识图谱。\n\n' +
        '【2026-03-02 · 数学 · 练习】\n- 方程\n\n【2026-03-04 · 数学 · 练习】\n- 移项',
    },
  ])
  expect(sent).toMatchObject({ model: 'llm', max_tokens: 8192, stream: true })
  expect(bed.usage).toMatchObject([{ capability: '知识图谱汇聚', success: true }])
  // The page learns how much was written and never what.
  expect(page.events.at(0)).toEqual(['kb:merge-progress', 'm1', 10])
  // The counts add up over the pieces: the first is 10, the last 37, the length of the whole reply
  // with greeting and fence.
  expect(page.events.at(-1)).toEqual(['kb:merge-progress', 'm1', REPLY.length])
  // The 56 characters are two blocks of 27, heading and map, and the blank line between them.
  expect(bed.logged.filter((line) => line.startsWith('[kb]'))).toEqual([
    '[kb] 汇聚开始 model=llm 学科=数学 份数=2 输入=56字 省略=0',
    expect.stringMatching(/^\[kb\] 汇聚完成 \d+\.\ds 图谱=\d+字 来源=2份 省略=0$/),
  ])

  // The same subject and period lead to the same id, so the second merge overwrites the entry and
  // keeps its creation time. Only the title differs.
  const again = await merge({ ...week, title: '方程这一周' })
  expect(merged()).toEqual([{ ...entry, title: '方程这一周' }])
  expect(again.entry.createdAt).toBe(entry.createdAt)
})

test('what is too much is left out, and the model is told', async () => {
  bed.chat.when('', REPLY)
  // This newest day nearly fills the input by itself, so the three older ones have to go.
  await upsertKb(entry('2026-03-06', '点'.repeat(9990), '英语'))
  expect(await merge()).toMatchObject({ used: 1, dropped: 3, entry: { subject: '全部', period: '' } })
  const { user } = bed.chat.asks[0]!
  // Without dates in the request the period comes from all the sources found, so it still begins
  // on 03-02 although that day was left out.
  expect(user).toMatch(/^这是【全部学科】在 2026-03-02 ~ 2026-03-06 这段时间里的知识图谱。\n\n【2026-03-06/)
  expect(user).toMatch(/\n\n（更早的 3 份内容已省略）$/)
})

test.each([
  ['a reply without a map', { text: '# 数学\n- 只有标题' }, '模型这次没有给出有效的知识图谱，请重试'],
  [
    'a map that breaks off',
    { text: REPLY, finish: 'length' as const },
    /^内容太多，.+没能写完，所以没有保存/,
  ],
  ['a map that is filtered', { text: REPLY, finish: 'content_filter' as const }, /^大模型服务拦下.+没有保存/],
  ['a service that refuses', { status: 503 }, /^HTTP 503/],
])('%s fails and leaves everything as it was', async (_, reply, message) => {
  bed.chat.when('', REPLY)
  // A first merge succeeds, so that the failure after it has a merged map it could damage.
  await merge(week)
  const before = loadKb()
  bed.chat.when('', reply)
  await expect(merge(week)).rejects.toThrow(message)
  expect(loadKb()).toEqual(before)
})

test('nothing is sent without a key or without maps', async () => {
  await expect(merge({ subject: '历史' })).rejects.toThrow('这段时间还没有可合并的知识图谱')
  // Maps are there this time, and the missing key alone stops the merge.
  bed.configure({ llmApiKey: '' })
  await expect(merge()).rejects.toThrow('未配置火山方舟 API Key，请先在"设置"中填写并保存')
  expect(bed.chat.asks).toEqual([])
})

test('it can be stopped by its request, and stores nothing then', async () => {
  // The whole reply arrives but the stream never ends, so the stop falls between the last piece
  // and the storing.
  bed.chat.when('', { text: REPLY, ending: 'stall' })
  const stopped = expect(merge(week)).rejects.toThrow('已终止本次请求')
  await vi.waitFor(() => expect(page.events.at(-1)).toEqual(['kb:merge-progress', 'm1', REPLY.length]))
  // The reason has to be set before the stop, since its text is what the merge then fails with.
  setAbortReason('已终止本次请求')
  expect(stopByReqIds(['m1'])).toBe(1)
  await stopped
  expect(merged()).toEqual([])
  expect(ops.dialogSize).toBe(0)
  expect(bed.logged.join('\n')).toMatch(/\[kb\] 汇聚失败 \d+ms 字数=\d+ err=已终止本次请求/)
})

test('homework that is deleted meanwhile doesn’t come back as a source', async () => {
  // The entry vanishes while the service is answering, after the question was built from both
  // days.
  bed.chat.when('', async () => {
    await removeKb('kb-2026-03-02数学')
    return REPLY
  })
  expect((await merge(week)).entry.sourceIds).toEqual(['a2026-03-04'])
})
