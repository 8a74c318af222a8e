/*
 * Checks the parts of this feature that work without a window or a request: reading the model's
 * exercises, cutting a page into paragraphs, matching stored pages to a question and building the
 * prompt. Items are cast from a few fields, so a function that starts to read another field finds
 * it undefined here. The tests on stored pages go through `questionHash`, `wrongStemHash` and
 * `masteryOf` together, because a hash is worth something just when the later lookup accepts it.
 */
import { expect, test } from 'vitest'
import type { WrongItem, WrongMastery } from '../../../common/records/study'
import { normalizeQuestionType, parseDrillGroups } from './drill'
import { masteryOf, questionHash, wrongStemHash } from './mastery'
import { wrongItemStem } from '../../question/question'
import { splitParagraphs } from './paragraphs'
import { buildMasterPrompt } from './prompts'

// 选词填空 and 单项选择题 guard the order and the reach of the patterns: the first also holds the word for
// a choice, and the second has to be found by a single character in its middle.
test.each([
  ['单选题', 'choice'],
  [' Multiple ', 'choice'],
  ['TF', 'judge'],
  ['Cloze', 'fill'],
  ['单项选择题', 'choice'],
  ['多选题', 'choice'],
  ['选词填空', 'fill'],
  ['true/false', 'judge'],
  ['计算题', 'solve'],
  [undefined, 'solve'],
])('%s is a question of the type %s', (word, type) => expect(normalizeQuestionType(word)).toBe(type))

// The first group loses all its items, so the second one is named 第 1 组. Its items end up as 3, 1,
// 2: the given 3 leaves the counter alone, and 0 is no number to count with. The single option of
// the `fill` goes, and the blank hint and level count as absent.
test('exercises without a question or an answer are left out, and groups that then are empty', () => {
  const item = (more: object) => ({ stem: '题', answer: '答', ...more })
  const groups = [
    { title: '空的', items: [{ stem: '没有答案' }, { answer: '没有题干' }, null] },
    {
      level: ' ',
      items: [
        item({ no: 3, type: 'choice', options: [' A. 1', '', 'B. 2 '], hint: ' ' }),
        item({ type: 'fill', options: ['A'], hint: '想一想' }),
        item({ no: 0 }),
      ],
    },
  ]
  expect(parseDrillGroups(JSON.stringify({ groups }))).toEqual([
    {
      title: '第 1 组',
      level: '练习',
      items: [
        { no: 3, type: 'choice', stem: '题', answer: '答', options: ['A. 1', 'B. 2'] },
        { no: 1, type: 'fill', stem: '题', answer: '答', hint: '想一想' },
        { no: 2, type: 'solve', stem: '题', answer: '答' },
      ],
    },
  ])
})

// Each case is spread over a question whose answer is `A`, so an answer of its own replaces that
// one. `toMatchObject` lets the fields that a case doesn't name be anything.
test.each([
  ['an answer that is true', { type: 'judge', answer: true }, { answer: '正确' }],
  ['an answer that is false', { type: '判断题', answer: false }, { answer: '错误' }],
  ['answers of several blanks', { type: 'fill', answer: ['5', 12] }, { answer: '5、12' }],
  ['steps', { type: 'solve', answer: ['先移项', '再合并'] }, { answer: '先移项\n再合并' }],
  [
    'choices under their letters',
    { type: '多选题', options: { A: '3', B: '4' }, answer: ['A', 'B'] },
    { options: ['A. 3', 'B. 4'], answer: 'A、B' },
  ],
  [
    'choices as objects',
    {
      options: [
        { label: 'A', text: '3' },
        { label: 'B', text: '4' },
      ],
    },
    { options: ['A. 3', 'B. 4'] },
  ],
  ['choices without letters', { type: '单项选择题', options: ['3', '4'] }, { options: ['A. 3', 'B. 4'] }],
])('exercises with %s', (_, item, expected) => {
  // Each case is read in two shapes, as groups with `stem` and as a bare list with `question`,
  // both after some words of talk that are not JSON.
  for (const value of [
    { groups: [{ items: [{ stem: '题', answer: 'A', ...item }] }] },
    [{ question: '题', answer: 'A', ...item }],
  ])
    expect(parseDrillGroups(`好的：\n${JSON.stringify(value)}`)[0]!.items).toMatchObject([
      { stem: '题', ...expected },
    ])
})

// Blank lines inside a formula or a fence don't cut, and `$$` inside a fence opens no formula. A
// fence that is still open at the end keeps the rest in one paragraph, as happens while a page is
// being written.
test.each([
  ['abc\n$$\nx\n\ny\n$$\n\ndef', ['abc\n$$\nx\n\ny\n$$', 'def']],
  ['\\[\nx\n\\]\n后面', ['\\[\nx\n\\]', '后面']],
  ['~~~\na\n\n$$\n~~~\nb\nc\n\n\nd', ['~~~\na\n\n$$\n~~~', 'b\nc', 'd']],
  ['```\n没写完\n\n还在写', ['```\n没写完\n\n还在写']],
])('%j is read aloud in paragraphs', (text, paragraphs) => expect(splitParagraphs(text)).toEqual(paragraphs))

test('stored pages belong to one question and one form', () => {
  // Pins the hash itself, since pages already stored are found by it. For two empty parts just the
  // separator counts: 5381 × 33 + 1 = 177574, which is `2b5a6` in hex and is padded to eight
  // digits.
  expect([wrongStemHash('3', 'abc'), wrongStemHash(undefined, '')]).toEqual(['0b9c17df', '0002b5a6'])
  const mastery: WrongMastery = {
    solve: '解',
    knowledge: '',
    drill: '',
    updatedAt: 1,
    stemHash: '0b9c17df',
    ver: 3,
  }
  // `whole` is the stem itself unless a case gives another, so version 3 passes by default.
  const valid = (change: Partial<WrongMastery>, stem = 'abc', whole = stem) =>
    !!masteryOf(
      { question: '3', questionText: stem, mastery: { ...mastery, ...change } } as WrongItem,
      stem,
      whole,
    )
  expect([valid({}), valid({ ver: 2 }), valid({ stemHash: '' }), valid({}, 'abd')]).toEqual([
    true,
    false,
    false,
    false,
  ])
  // What was written from half a question is written anew, and only that.
  const whole = '已知 a=1\nabc'
  // Version 3 fails when the stem is just a part of the whole question; version 4 isn't held to
  // that. Space around the whole makes no difference.
  expect([valid({}, 'abc', whole), valid({ ver: 4 }, 'abc', whole), valid({}, 'abc', ' abc\n')]).toEqual([
    false,
    true,
    true,
  ])
})

test('the pages of a question that an earlier version cut shorter are still its own', () => {
  // 127 characters long, so it goes beyond the 120 from which `wasCutShorter` starts. It tries
  // 120, 119, 118 and then 117, the length of `earlier`.
  const stem = `${'已知底面半径'.repeat(16)}$\\frac{1}{2}$ 厘米，求圆柱的体积，再求它的表面积`
  const earlier = `${stem.slice(0, 117)}…`
  const item = { question: '第1题', questionText: stem } as WrongItem
  const mastery = (text: string) => ({ stemHash: wrongStemHash('第1题', text), ver: 4 }) as WrongMastery
  expect(masteryOf({ ...item, mastery: mastery(earlier) }, stem, stem)).toBeDefined()
  // Other words at the start change the hash at every length tried, so a like ending is not
  // enough.
  expect(masteryOf({ ...item, mastery: mastery(`别的${earlier}`) }, stem, stem)).toBeUndefined()
})

// The expected lines follow each other without a gap, so an extra line for the empty
// `knowledgePoint` or the absent answer of the pupil would fail the test.
test('an item of which little was noted is still described', () => {
  const item = { subject: '', question: '', right: '12', reason: '看错了', knowledgePoint: '' } as WrongItem
  expect(buildMasterPrompt('solve', item, '')).toContain(`

【这一道题】
- 学科：未分类
- 题号：未标号
- 题干：（这份批改没留下题干，只能按题号与错因讲）
- 批改给出的正确答案：12
- 判定的错因：看错了

请按上面的要求讲。`)
})

test.each([
  ['the homework has its text', '1. 一个圆柱的底面半径是 3 厘米，求它的体积。', '第1题', true],
  ['its heading has it', '', '第1题：求圆柱的体积', true],
  ['only the report tells what it asks', '', '第1题', false],
])('the talk and the pages about a question outlive a new marking: %s', (_, content, questionText, tells) => {
  // Stores pages for one marking, checks that the same item accepts them, and returns their hash
  // so that two markings can be compared.
  const hash = (asked: string, photo: string) => {
    const item = { question: '第1题', questionText, asked, photos: [photo] } as WrongItem
    const stem = wrongItemStem(item, content)
    const mastery = { stemHash: questionHash(item, stem), ver: 4 } as WrongMastery
    expect(masteryOf({ ...item, mastery }, stem, stem)).toBe(mastery)
    return mastery.stemHash
  }
  const first = hash('求圆柱的体积是多少', '1.jpg')
  // Other words in the report with the same photo keep the hash in all three cases.
  expect(hash('这个圆柱的体积怎么算', '1.jpg')).toBe(first)
  // A new photo changes the hash just where the report alone tells what is asked, since the photos
  // stand in for the stem there.
  expect(hash('求圆柱的体积是多少', '2.jpg') === first).toBe(tells)
})

// The new marking has another id, other words and another photo. `first` still holds the old
// number and photo, and `questionHash` reads those, so the hash stays the one that was stored.
test('the pages about a question move on with it when its page is taken anew', () => {
  const before = {
    id: 'a-w02',
    question: '第1题',
    questionText: '第1题',
    asked: '求圆柱的体积',
    photos: ['1.jpg'],
  }
  const own = { stemHash: questionHash(before as WrongItem, before.asked), ver: 4 } as WrongMastery
  const first = { id: before.id, question: before.question, photos: before.photos, createdAt: 1 }
  const now = { ...before, id: 'a-w01', asked: '圆柱的体积怎么算', photos: ['2.jpg'], first, mastery: own }
  expect(masteryOf(now as unknown as WrongItem, now.asked, now.asked)).toBe(own)
  expect(questionHash(now as unknown as WrongItem, now.asked)).toBe(own.stemHash)
  // A corrected text of the homework still has them written anew.
  expect(masteryOf(now as unknown as WrongItem, '求圆锥的体积', '求圆锥的体积')).toBeUndefined()
})
