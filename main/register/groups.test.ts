import { expect, test } from 'vitest'
import type { ClassifiedGroup } from '../../common/records/assignment'
import { SAMPLE_REPLIES } from '../prompts/samples'
import { photosInDoubt } from '../analysis/doubts'
import { mergeClassifiedGroups, parseClassifiedGroups } from '../analysis/groups'
import { parseReciteCores } from '../recite/reciteCores'
import { parseAssignmentFields } from './spoken'

const classify = (assignments: unknown, count: number, offset = 0) =>
  parseClassifiedGroups(JSON.stringify({ assignments }), count, offset)
const places = ({ groups }: { groups: { imageIndexes: number[] }[] }) =>
  groups.map((group) => group.imageIndexes)

test('the reply that the prompt asks for is read whole', () => {
  const { groups, missing, parseOk } = parseClassifiedGroups(SAMPLE_REPLIES['assignment.classify']!, 4)
  expect({ missing, parseOk }).toEqual({ missing: [], parseOk: true })
  expect(groups).toHaveLength(3)
  expect(groups[1]).toEqual({
    subject: '语文',
    type: 'recite',
    title: '背诵《春》第 1～3 段',
    description: '课本上的课文页，老师圈出了要背的段落',
    imageIndexes: [2],
    isDone: false,
  })
})

test.each<[string, unknown, number, number, number[][], number[]]>([
  ['odd forms', [{ imageIndexes: ['2', 1.7, -1, 3, 'x'] }], 3, 0, [[2, 1], [0]], [0]],
  ['other names and words', [{ image_indexes: '0、1' }, { images: ['第2张'] }], 3, 0, [[0, 1], [2]], []],
  ['claimed twice', [{ imageIndexes: [0, 0] }, { imageIndexes: [0] }], 1, 0, [[0], []], []],
  ['a later batch', [{ imageIndexes: [2] }], 1, 6, [[], [6]], [6]],
  ['counted from 1', [{ imageIndexes: [3, 1] }, { imageIndexes: 2 }], 3, 3, [[5, 3], [4]], []],
  ['no homework at all', [], 2, 3, [[3, 4]], [3, 4]],
  ['no list', 5, 2, 0, [[0, 1]], [0, 1]],
])('every photo is in exactly one group: %s', (_, groups, count, offset, wanted, missing) => {
  const result = classify(groups, count, offset)
  expect(places(result)).toEqual(wanted)
  expect(result).toMatchObject({ missing, parseOk: true })
})

test('a reply that can’t be read keeps the photos', () => {
  expect(parseClassifiedGroups('抱歉', 2, 3)).toEqual({
    groups: [
      {
        subject: '未识别',
        type: 'other',
        title: '待确认的照片',
        description: '这批照片没能识别出作业类型，请点"改科目"手动填一下',
        imageIndexes: [3, 4],
      },
    ],
    missing: [3, 4],
    parseOk: false,
  })
})

type Row = [title: string, photos: number[], done?: boolean, type?: string]
const rows = (list: Row[]) =>
  list.map(([title, imageIndexes, isDone, type = 'paper']) => ({
    subject: '数学',
    type,
    title,
    description: '',
    imageIndexes,
    ...(isDone !== undefined && { isDone }),
  }))

test.each<[string, Row[][], Row[]]>([
  [
    'a paper that isn’t written beside one that is',
    [
      [
        ['口算第12页', [0], true],
        ['第三单元测试卷', [1, 2], false],
      ],
    ],
    [
      ['口算第12页', [0], true],
      ['第三单元测试卷', [1, 2], false],
    ],
  ],
  ['pages of one book', [[['口算 P12', [0]]], [['口算 P13-14', [3]]]], [['口算 P12', [0, 3]]]],
  [
    'the same book, half of it done',
    [
      [
        ['口算第12页', [0], true],
        ['口算第13页', [1], false],
      ],
    ],
    [
      ['口算第12页', [0], true],
      ['口算第13页', [1], false],
    ],
  ],
  [
    'a page without a title',
    [[['单元卷', [0, 1, 2], true]], [['', [3], true]]],
    [['单元卷', [0, 1, 2, 3], true]],
  ],
  [
    'a paper whose next pages are called otherwise, until two of its pages are seen together',
    [
      [
        ['口算', [0]],
        ['第三单元测试卷', [1, 2], false],
      ],
      [
        ['解答题', [3, 4], true],
        ['计算题', [5]],
      ],
      [['单元卷', [2, 3], true]],
    ],
    [
      ['口算', [0]],
      ['第三单元测试卷', [1, 2, 3, 4], true],
      ['计算题', [5]],
    ],
  ],
  [
    'corrections before a paper',
    [[['错题订正', [0, 1, 2], true]], [['期中卷', [3, 4], true]]],
    [
      ['错题订正', [0, 1, 2], true],
      ['期中卷', [3, 4], true],
    ],
  ],
  [
    'two worksheets of one name that a reply tells apart',
    [
      [
        ['口算', [0]],
        ['口算', [1]],
      ],
    ],
    [
      ['口算', [0]],
      ['口算', [1]],
    ],
  ],
  [
    'another paper in the next reply',
    [[['第三单元测试卷', [0, 1, 2]]], [['第四单元测试卷', [3]]]],
    [
      ['第三单元测试卷', [0, 1, 2]],
      ['第四单元测试卷', [3]],
    ],
  ],
  [
    'other types, and a group whose photos another one has',
    [
      [
        ['单元卷', [0]],
        ['生字', [1], false, 'copy'],
        ['练习', []],
      ],
    ],
    [
      ['单元卷', [0]],
      ['生字', [1], false, 'copy'],
    ],
  ],
])('only groups of one homework are joined: %s', (_, replies, expected) => {
  const given = replies.map(rows)
  const before = JSON.stringify(given)
  expect(mergeClassifiedGroups(given)).toEqual(rows(expected))
  expect(JSON.stringify(given)).toBe(before)
})

const pile = (...replies: string[][]): ClassifiedGroup[][] =>
  replies.map((reply) =>
    reply.map((text) => {
      const [subject, type, title, places, done] = text.split(' ') as [
        string,
        string,
        string,
        string,
        string?,
      ]
      const imageIndexes = [...places].map(Number)
      return { subject, type, title, description: '', imageIndexes, isDone: done === '✓' }
    }),
  )

test.each<[string, ClassifiedGroup[][], number[]]>([
  [
    'nothing of one subject',
    pile(['数学 paper 期中卷 012 ✓'], ['语文 paper 课课练 34 ✓', '英语 copy 抄写 5 ✓']),
    [],
  ],
  ['the same title', pile(['数学 paper 期中卷 012 ✓'], ['数学 paper 期中卷第4页 3 ✓']), []],
  [
    'the next page is called otherwise',
    pile(['数学 paper 期中卷 012 ✓'], ['数学 paper 解答题 34 ✓']),
    [2, 3],
  ],
  [
    'a text and its questions',
    pile(['英语 copy 抄写 01', '英语 reading 短文 2'], ['英语 paper 选择题 3 ✓']),
    [2, 3],
  ],
  [
    'a page whose subject can’t be told',
    pile(['数学 paper 期中卷 012 ✓'], ['未识别 other 草稿 3 ✓']),
    [2, 3],
  ],
  [
    'told apart before',
    pile(
      ['数学 paper 期中卷 012 ✓'],
      ['数学 paper 订正 3 ✓'],
      ['数学 paper 期中卷 2 ✓', '数学 paper 订正 3 ✓'],
    ),
    [],
  ],
  [
    'photos that a reply left out',
    pile(['数学 paper 期中卷 01 ✓', '未识别 other 待确认的照片 2'], ['数学 paper 解答题 3 ✓']),
    [],
  ],
  [
    'two books with another homework between them',
    pile(['数学 paper 典中点 01 ✓', '语文 essay 作文 2 ✓'], ['语文 essay 作文 3 ✓', '数学 paper 口算 4 ✓']),
    [],
  ],
  [
    'the answer sheet comes last',
    pile(['数学 paper 期中卷 01', '语文 essay 作文 2 ✓'], ['语文 essay 作文 3 ✓', '数学 paper 答题卡 4 ✓']),
    [0, 4],
  ],
  [
    'homeworks photographed in turns',
    pile(
      ['数学 paper 典中点 02 ✓', '语文 essay 作文 1 ✓'],
      ['语文 copy 生字 3 ✓', '数学 paper 应用题 4 ✓'],
      ['数学 paper 口算 6 ✓'],
    ),
    [0, 4, 6],
  ],
])('photos are shown together once more where it is worth a request: %s', (_, replies, wanted) =>
  expect(photosInDoubt(replies)).toEqual(wanted),
)

test.each([
  ['小学数学', '单元卷', '数学', '单元卷'],
  ['三年级语文', ' 口算\n第12页 ', '语文', '口算 第12页'],
  ['高一化学必修一', '“单元卷”', '化学', '单元卷'],
  ['数学（三年级上册）', '“错题”与“难题”', '数学', '“错题”与“难题”'],
  ['英文', 'title: Unit 1', '英语', 'Unit 1'],
  ['数学/奥数', '无法识别', '数学', ''],
  ['英语听力', '听力3', '英语', '听力3'],
  ['英语试卷', '期中', '英语', '期中'],
  ['道法', 'N/A', '道德与法治', ''],
  ['无', '暂无', '未识别', ''],
  ['书法', '无标题', '书法', ''],
])('the subject "%s" with the title %j is %s, %j', (subject, title, known, name) =>
  expect(classify([{ subject, title, imageIndexes: [0] }], 1).groups[0]).toMatchObject({
    subject: known,
    title: name,
  }),
)

test('a spoken sentence gives a form that can be used, whatever the model answers', () => {
  expect(parseAssignmentFields(SAMPLE_REPLIES['assignment.voiceParse']!, '说的话')).toEqual(
    JSON.parse(SAMPLE_REPLIES['assignment.voiceParse']!),
  )
  const said = '明天交数学卷子第8页，还要家长签字，不要忘记了'
  expect(parseAssignmentFields('听不懂', ` ${said} `)).toEqual({
    subject: '',
    type: 'other',
    title: said.slice(0, 20),
    description: `口述：${said}`,
    content: '',
    requirement: '',
  })
  expect(parseAssignmentFields('{"subject":"数学"}', said).title).toBe('数学作业')
  expect(parseAssignmentFields(`{"subject":"未识别","title":"${'长'.repeat(50)}"}`, '')).toMatchObject({
    subject: '',
    title: '长'.repeat(40),
    description: '',
  })
  expect(parseAssignmentFields('[]', '').title).toBe('口述登记的作业')
  const two = '[{"学科":"语文","标题":"背诗","content":"无"},{"学科":"数学"}]'
  expect(parseAssignmentFields(two, said)).toMatchObject({ subject: '语文', title: '背诗', content: '' })
})

test.each<[string, unknown, number, string[][]]>([
  [
    'the reply that the prompt asks for',
    JSON.parse(SAMPLE_REPLIES['recite.cores']!),
    2,
    [
      ['小鸟', '飞舞'],
      ['decide', 'invite'],
    ],
  ],
  ['a bare list, too short', [['a'], ['b']], 3, [['a'], ['b'], ['']]],
  ['too many', { data: [['a'], ['b'], ['c']] }, 1, [['a']]],
  [
    'odd elements',
    { paragraphs: [' 一 ', { words: [{ word: '二' }, 3, null, ''] }] },
    2,
    [['一'], ['二', '', '', '']],
  ],
  ['a text beside the list', { paragraphs: 'x', result: [['a']] }, 1, [['a']]],
  ['no paragraphs', [['a']], -2, []],
])('core words: %s', (_, reply, count, wanted) =>
  expect(parseReciteCores(JSON.stringify(reply), count)).toEqual(wanted),
)

test('at most sixty core words of a paragraph count', () => {
  expect(parseReciteCores(JSON.stringify([Array(70).fill('x')]), 1)[0]).toHaveLength(60)
})
