import { beforeEach, expect, test, vi } from 'vitest'
import { registerOperationChannels } from '../operations/channels'
import { ops } from '../operations/ops'
import { SAMPLE_REPLIES } from '../prompts/samples'
import { RECITE_CORES_INPUT } from '../prompts/samples/recite'
import { openTestBed, type TestBed } from '../testing/testBed'
import { page } from '../testing/testPage'
import { registerReciteChannels } from './channels'
import { parseReciteAiEdit } from './draftReply'
import { parseReciteCores } from './reciteCores'

vi.mock('electron', async (original) => (await import('../testing/testPage')).withPage(original))
registerReciteChannels()
registerOperationChannels()

let bed: TestBed
beforeEach(async () => {
  bed = await openTestBed()
})
const cores = (paragraphs: unknown) => page.ask('recite:cores', paragraphs)
const edit = (text: string, instruction: string, history: object[] = []) =>
  page.ask('recite:aiEdit', { text, instruction, history })
const input = () =>
  JSON.parse(bed.chat.asks.at(-1)!.user) as {
    paragraphs: string[]
    text: string
    history: object[]
    note: string
  }

test('core words come back in the order of the paragraphs that are not blank', async () => {
  bed.chat.when(/./, SAMPLE_REPLIES['recite.cores']!)
  expect(await cores([RECITE_CORES_INPUT[0], ' ', RECITE_CORES_INPUT[1]])).toEqual([
    ['小鸟', '飞舞'],
    ['decide', 'invite'],
  ])
  expect(input()).toEqual({
    paragraphs: RECITE_CORES_INPUT,
    note: expect.stringContaining('不用背的段，cores 写空数组') as string,
  })
  expect(bed.chat.asks[0]).toMatchObject({
    model: 'llm',
    max_tokens: 1520,
    response_format: { type: 'json_object' },
  })
  expect(await cores(Array.from({ length: 61 }, (_, i) => `第${i}段`))).toHaveLength(60)
  expect(input().paragraphs).toHaveLength(60)
})

test.each([
  '好的：\n```json\n{"paragraphs":[["小鸟","飞舞"],["花"]]}\n```\n请看。',
  '{"paragraphs":["小鸟、飞舞","花"]}',
  '[{"cores":["小鸟","飞舞"]},{"cores":["花"]}]',
  '{"result":[{"cores":["小鸟","飞舞"]},{"cores":["花"]}]}',
])('core words in %j', (reply) => expect(parseReciteCores(reply, 2)).toEqual([['小鸟', '飞舞'], ['花']]))

/** An empty list says that a line isn't learnt; an empty word, that nobody knows. */
test.each<[string, string[][]]>([
  ['{"paragraphs":[{"cores":[]},{"cores":["小鸟"]},{"cores":[""]}]}', [[], ['小鸟'], ['']]],
  ['{"paragraphs":[{},{"cores":["小鸟"]},{"cores":null}]}', [[''], ['小鸟'], ['']]],
  ['{"paragraphs":[{"cores":""},{"hints":["小鸟"]},{"cores":["花"]}]}', [[''], [''], ['花']]],
  ['{"paragraphs":[{"cores":[]},{"cores":["小鸟"]}]}', [[''], ['小鸟'], ['']]],
  ['{"paragraphs":[{"cores":[]},{"cores":["小鸟"]},{"cores":[]},{"cores":[]}]}', [[''], ['小鸟'], ['']]],
])('which lines are learnt in %s', (reply, words) => expect(parseReciteCores(reply, 3)).toEqual(words))

test('without core words the answer is empty, whatever went wrong', async () => {
  bed.chat.when('不是 JSON', '好的')
  expect(await cores(['不是 JSON', '二'])).toEqual([[''], ['']])
  bed.chat.when('拒绝', { status: 401 })
  expect(await cores(['拒绝'])).toEqual([])
  const asked = bed.chat.asks.length
  expect(await cores('不是列表')).toEqual([])
  bed.configure({ llmApiKey: '' })
  expect(await cores(['没有密钥'])).toEqual([])
  expect(bed.chat.asks).toHaveLength(asked)
})

test('the stop of a chat leaves the editor alone, the stop of background work gives the draft back', async () => {
  bed.chat.when('慢', { ending: 'stall' })
  const slow = edit('原稿', '慢慢改')
  await vi.waitFor(() => expect(bed.chat.asks).toHaveLength(1))
  await page.ask('chat:stop')
  expect(ops.analysisSize).toBe(1)
  await page.ask('analysis:stop')
  expect(await slow).toMatchObject({ text: '原稿', reply: '这句没改成，稿子没动。可以再说一遍要怎么改。' })
  expect(ops.analysisSize).toBe(0)
})

test('a draft too long for the model keeps its end', async () => {
  const [seen, unseen] = ['甲'.repeat(12_000), '最后一段，一个字都不能丢。']
  bed.chat.when('去掉标题', JSON.stringify({ text: '改好的开头。', reply: ' 改好了。 ' }))
  const history = Array.from({ length: 7 }, (_, i) => ({
    role: i ? 'ai' : 'assistant',
    text: '话'.repeat(500),
  }))
  expect(await edit(seen + unseen, '去掉标题', history)).toEqual({
    text: `改好的开头。${unseen}`,
    reply: '改好了。',
  })
  expect(input().text).toBe(seen)
  expect(input().history).toEqual(Array(6).fill({ role: 'user', text: '话'.repeat(400) }))
  expect(await edit(seen, '去掉标题')).toMatchObject({ text: '改好的开头。' })
})

test('what was taken out goes along, so that it can come back as it was', async () => {
  await page.ask('recite:aiEdit', {
    text: '上',
    instruction: '还是把后面的加回来',
    history: [],
    earlier: ['上下'],
  })
  expect(input()).toMatchObject({
    text: '上',
    earlier: ['上下'],
    note: expect.stringContaining('加回来') as string,
  })
  await edit('上', '去掉标题')
  expect(input()).not.toHaveProperty('earlier')
  expect(input().note).not.toContain('加回来')
})

test('the model learns that it sees no schoolbook, and what is still to be submitted', async () => {
  await edit('', '背 Unit 3 单词')
  expect(input().note).toContain('你看不到学生的课本')
  expect(input().note).not.toContain('提交登记')
  await page.ask('recite:aiEdit', { text: '抄写生字', instruction: '数学口算', history: [], registers: true })
  expect(input().note).toContain('请他先提交这一份')
})

test('what was said is never lost', async () => {
  expect(await edit('稿', ' ')).toEqual({ text: '稿', reply: '没听清要怎么改，再说一遍就行。' })
  bed.chat.when('背一首古诗', { status: 401 })
  expect(await edit('', '背一首古诗')).toEqual({
    text: '背一首古诗',
    reply: '这次没连上模型，先把你说的这句记下来了，接着说就行。',
    error: expect.stringMatching(/^HTTP 401/) as string,
  })
  bed.configure({ llmApiKey: '' })
  expect(await edit('', '背诗')).toEqual({
    text: '背诗',
    reply: '还没配置大模型 API Key，先在设置里填好再来改。',
  })
})

const SPRING = '盼望着，盼望着，东风来了，春天的脚步近了。一切都像刚睡醒的样子。'
const KEPT = '这句没改成，稿子保持原样，可以再说一遍要怎么改。'
test.each([
  ['```JSON\n{"text":" 新稿\\n"}\n```', '稿', { text: ' 新稿\n', reply: '按你说的整理好了。' }],
  ['{"text":" ","reply":"好"}', '稿', { text: '稿', reply: KEPT }],
  ['好的：{"text":"新稿"} 请看。', '稿', { text: '新稿', reply: '按你说的整理好了。' }],
  [
    String.raw`{"text":"$\frac{1}{2}\times 3$\n下一行","reply":"好"}`,
    '稿',
    { text: '$\\frac{1}{2}\\times 3$\n下一行', reply: '好' },
  ],
  ['{"text":"写到一半', '稿', { text: '稿', reply: KEPT }],
  ['null', '稿', { text: '稿', reply: KEPT }],
  // The rest stands in the old draft only.
  ...[
    '盼望着……（后面不变）',
    '盼望着，\\n其余内容保持不变',
    '盼望着……（下略）',
    '盼望着，\\n（第二段到第四段不变）',
    '盼望着，\\n（原文其余内容）',
    '盼望着……',
    '春天\\n盼望着，盼望着，东风来了。\\n……',
  ].map((text): [string, string, object] => [`{"text":"${text}"}`, SPRING, { text: SPRING, reply: KEPT }]),
  // Another text is whole, however it ends.
  ...[
    '交换两个因数的位置，积不变。',
    '底数不变，\n指数相加',
    '整数部分不变，化分数。',
    '因为……所以……',
    '大雨下起来了……\n续写 300 字',
  ].map((text): [string, string, object] => [
    JSON.stringify({ text }),
    SPRING,
    { text, reply: '按你说的整理好了。' },
  ]),
  ['{"text":"盼望着……"}', '盼望着……东风来了。', { text: '盼望着……', reply: '按你说的整理好了。' }],
  ['{"text":"抄写（一样三遍）"}', SPRING, { text: '抄写（一样三遍）', reply: '按你说的整理好了。' }],
  ['[]', '', { text: '指令', reply: '先把你说的这句记下来了，接着说就行。' }],
])('the editor’s reply %j over the draft "%s"', (raw, draft, expected) =>
  expect(parseReciteAiEdit(raw, draft, '指令')).toEqual(expected),
)

test('the editor’s reply in the form that its prompt asks for', () =>
  expect(parseReciteAiEdit(SAMPLE_REPLIES['recite.aiEdit']!, '旧稿', '')).toMatchObject({
    text: expect.stringMatching(/^静夜思\n\[唐\] 李白\n/),
    reply: '《静夜思》写好了，你先读一遍。',
  }))
