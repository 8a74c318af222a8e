/*
 * Renders the marking pane against a faked bridge and checks what it shows and, above all, when it
 * asks for a marking that costs money. `stored` plays the record on disk: tests change it before
 * or after `open`, and the faked `getAssignment` answers with whatever it holds at that moment.
 * The three mocks stand for the calls that mark, judge and review, and a test gives them a reply
 * where it expects them to be used. Elements are found by their `data-act`, so these names are
 * part of what the pane has to keep.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Assignment, HomeworkMark } from '../../common/records/assignment'
import { makeAssignment } from '../assignment/records'
import { fakeBridge } from '../bridge'
import { markedText } from './markedText'
import { MarkPane } from './MarkPane'

/**
 * Question 1 has one wrong answer and question 2 has none, so the tally of this mark reads 2 in
 * total, 0 right, 1 wrong and 1 blank.
 */
const mark: HomeworkMark = {
  at: 1,
  pages: [{ source: 'a.jpg', corrected: 'b.jpg' }],
  questions: [
    { id: 'x', page: 0, no: 1, points: [], answers: [{ correct: false, points: [] }], finish: true },
    { id: 'y', page: 0, no: 2, points: [], answers: [], finish: true },
  ],
}

let stored: Assignment
let count = 0
const markHomework = vi.fn()
const setMarkVerdict = vi.fn()
const reviewQuestion = vi.fn()

// Each test gets a homework id of its own. A marking outlives the pane that began it, so a shared
// id would let one test meet the state that another left behind.
beforeEach(() => {
  vi.resetAllMocks()
  stored = makeAssignment('2026-03-10', { id: `a${++count}`, images: { before: [], after: ['a.jpg'] } })
  fakeBridge({
    getAssignment: () => Promise.resolve(stored),
    listAssignments: () => Promise.resolve([]),
    markHomework,
    setMarkVerdict,
    reviewQuestion,
  })
})
afterEach(() => {
  cleanup()
  fakeBridge(null)
})

/**
 * Gives the first match in the document, so with two panes mounted, or several cards, it speaks
 * for the first of them.
 */
const act = (name: string) => document.querySelector<HTMLElement>(`[data-act="${name}"]`)
const open = () => render(<MarkPane assignment={stored} />)

test('photos are marked once, however often the pane is opened meanwhile', async () => {
  // The promise hands its `resolve` out to `finish`, so the marking stays running until the test
  // ends it. The empty function merely satisfies the type until then.
  let finish = (_reply: unknown) => {}
  markHomework.mockReturnValue(new Promise((resolve) => (finish = resolve)))
  open()
  open()
  await waitFor(() => expect(screen.getAllByText('正在提交批改任务…').length).toBeGreaterThan(0))
  cleanup()
  open()
  // Checked without waiting: the pane that is mounted anew must find the running marking at once,
  // as its state doesn't live in the component.
  expect(act('hw-progress')).not.toBeNull()
  finish({ ok: true, mark })
  await waitFor(() => expect(act('hw-tally')?.textContent).toBe('共 2 题 · 对 0 · 错 1 · 未作答 1'))
  expect(markHomework).toHaveBeenCalledOnce()
})

test('a board that knows an older record asks for what is stored before it pays', async () => {
  // The pane is given the record without a mark while the bridge already answers with one. The
  // tally can therefore come from nowhere but the stored record.
  const older = stored
  stored = { ...stored, homeworkMark: mark }
  render(<MarkPane assignment={older} />)
  await waitFor(() => expect(act('hw-tally')).not.toBeNull())
  expect(markHomework).not.toHaveBeenCalled()
})

test('verdicts on photos that were exchanged say so, until the new ones are marked', async () => {
  // The mark was made from a.jpg and the homework now holds new.jpg; this difference of names is
  // what makes it outdated. The reply below names new.jpg as its source, and the note goes.
  stored = { ...stored, homeworkMark: mark, images: { before: [], after: ['new.jpg'] } }
  open()
  expect(act('hw-outdated')?.textContent).toBe('照片换过了，这是换之前的批改')
  markHomework.mockResolvedValue({ ok: true, mark: { ...mark, pages: [{ source: 'new.jpg' }] } })
  fireEvent.click(act('hw-run')!)
  await waitFor(() => expect(act('hw-outdated')).toBeNull())
  expect(act('hw-tally')).not.toBeNull()
})

test('a page without questions or without an end says so', async () => {
  const pages = [...mark.pages, { source: 'c.jpg' }, { source: 'd.jpg', unfinished: true as const }]
  // `page` counts from 0, so this question lies on d.jpg and c.jpg is left with none. The texts
  // count from 1 and call c.jpg the second photo. d.jpg has a question but is `unfinished`, which
  // gives it the other message.
  const last = { ...mark.questions[0]!, id: 'z', no: 3, page: 2 }
  stored.images.after = ['a.jpg', 'c.jpg', 'd.jpg']
  stored.homeworkMark = { ...mark, pages, questions: [...mark.questions, last] }
  open()
  // Nine characters are enough to tell the two messages apart without the advice that follows
  // them.
  const gaps = [...document.querySelectorAll('[data-act="hw-photo"]')].map(
    (photo) => photo.querySelector('[data-act="hw-gap"]')?.textContent.slice(0, 9) ?? '',
  )
  expect(gaps).toEqual(['', '这一张没有批出题目', '这一张可能没有批完'])
  expect(act('hw-tally')?.textContent).toContain('第 2 张没批到')
  expect(markedText(stored.homeworkMark)).toContain('第 2 张照片没有批出题目')
})

test('a marking that found nothing is no marking that is still to come', async () => {
  stored.homeworkMark = { ...mark, questions: [] }
  open()
  expect(act('hw-empty')?.textContent).toContain('这次批改没有找到题目')
  await Promise.resolve()
  expect(markHomework).not.toHaveBeenCalled()
})

test('a failure of an earlier day is told again, and only the pupil tries once more', async () => {
  // The record holds an error and neither pages nor questions, which is how a failed marking is
  // stored.
  stored.homeworkMark = { pages: [], questions: [], at: 1, error: '图片不清晰' }
  open()
  await screen.findByText('图片不清晰')
  expect(markHomework).not.toHaveBeenCalled()
  markHomework.mockResolvedValue({ ok: true, mark })
  fireEvent.click(act('hw-retry')!)
  await waitFor(() => expect(act('hw-tally')).not.toBeNull())
  expect(act('hw-error')).toBeNull()
})

test('trying again after a verdict that was not stored stores the verdict and marks nothing anew', async () => {
  stored.homeworkMark = mark
  open()
  fireEvent.click(document.querySelectorAll('[data-act="hw-manual"]')[1]!)
  fireEvent.change(act('hw-vinput')!, { target: { value: '写在背面了' } })
  // Rejects once; the reply that is set further down serves the second attempt.
  setMarkVerdict.mockRejectedValueOnce(new Error('磁盘满了'))
  fireEvent.click(screen.getByText('判对'))
  await screen.findByText('磁盘满了')
  // A look at another tab doesn't hide the news.
  cleanup()
  open()
  await screen.findByText('磁盘满了')

  const [first, second] = mark.questions
  // The question still has no answers, but the verdict moves it from blank to right: 1 right, 1
  // wrong, 0 blank.
  const judged = { ...second!, verdict: { v: 'ok' as const, at: 2, note: '写在背面了' } }
  setMarkVerdict.mockResolvedValue({ ok: true, mark: { ...mark, questions: [first, judged] } })
  fireEvent.click(act('hw-retry')!)
  await waitFor(() => expect(act('hw-tally')?.textContent).toBe('共 2 题 · 对 1 · 错 1 · 未作答 0'))
  // The retry has to repeat the number, the verdict and the typed note of the first attempt, even
  // though the pane was mounted anew in between.
  expect(setMarkVerdict).toHaveBeenLastCalledWith(stored.id, 2, 'ok', '写在背面了')
  expect(markHomework).not.toHaveBeenCalled()
})

test('what is typed for a question stays with it when a page was deleted and the rest marked anew', async () => {
  const [first, second] = mark.questions
  const pages = [{ source: 'a.jpg' }, { source: 'c.jpg' }]
  stored.images.after = ['a.jpg', 'c.jpg']
  // Question 1 lies on a.jpg, 2 and 3 on c.jpg. The last two share the id of `second`, so the id
  // alone can't tell which of them a note belongs to.
  stored.homeworkMark = {
    at: 5,
    pages,
    questions: [first!, { ...second!, page: 1 }, { ...second!, page: 1, no: 3 }],
  }
  open()
  const type = (no: number, note: string) => {
    fireEvent.click(document.querySelectorAll('[data-act="hw-manual"]')[no - 1]!)
    fireEvent.change(act('hw-vinput')!, { target: { value: note } })
  }
  type(1, '写在背面了')
  type(3, '答句没拍到')
  // The new marking has c.jpg alone, as its first page, so the old questions 2 and 3 are now 1 and
  // 2. The note typed for 3 must turn up at 2, and the one for the deleted page nowhere.
  const left = [1, 2].map((no) => ({ ...second!, no }))
  markHomework.mockImplementation(() => {
    stored = { ...stored, homeworkMark: { at: 6, pages: pages.slice(1), questions: left } }
    return Promise.resolve({ ok: true, mark: stored.homeworkMark })
  })
  fireEvent.click(act('hw-run')!)
  await waitFor(() => expect(act('hw-tally')?.textContent).toContain('共 2 题'))
  // The open input moves along with its question from 3 to 2, not just the text in it.
  expect(act('hw-vinput')!.closest<HTMLElement>('[data-act="hw-question"]')!.dataset.no).toBe('2')
  expect(act('hw-vinput')).toHaveProperty('value', '答句没拍到')
  fireEvent.click(document.querySelectorAll('[data-act="hw-manual"]')[0]!)
  expect(act('hw-vinput')).toHaveProperty('value', '')
})

// Another solution is named as the place to look when `answerDiff` comes with a `solve`. With
// `solve` alone the first solution holds, and with `answerDiff` alone the sentence ends without
// naming a place.
test.each([
  ['the marking', { blocks: [false] }, '「初核」'],
  ['a second look that agrees', { blocks: [false], solve: '25 减 9' }, '「初核」'],
  [
    'a second look that found another solution',
    { blocks: [false], solve: '25 减 9', answerDiff: true },
    '「复核」',
  ],
  ['a second look that only disagrees', { blocks: [false], answerDiff: true }, '订正一遍。'],
])('a wrong answer sends the pupil to the solution of %s', async (_, review, place) => {
  const aiReview = { at: 2, model: 'm', wrongAt: ['忘了开平方'], ...review }
  stored.homeworkMark = { ...mark, questions: [{ ...mark.questions[0]!, aiReview }] }
  open()
  expect((await screen.findByText(/^先照着订正一遍/)).textContent).toContain(place)
})

test('homework without photos says where they go, and asks for nothing', async () => {
  stored.images.after = []
  open()
  expect(act('hw-no-photo')).not.toBeNull()
  await Promise.resolve()
  expect([act('hw-run'), act('hw-error')]).toEqual([null, null])
  expect(markHomework).not.toHaveBeenCalled()
})

test('of a result with thousands of questions only some are shown, and each can be reached', async () => {
  const [first] = mark.questions
  const questions = Array.from({ length: 20_000 }, (_, i) => ({ ...first!, id: `q${i}`, no: i + 1 }))
  stored.homeworkMark = { ...mark, questions }
  open()
  await waitFor(() => expect(act('hw-tally')?.textContent).toContain('共 20000 题'))
  const numbers = () =>
    [...document.querySelectorAll<HTMLElement>('[data-act="hw-question"]')].map((card) => card.dataset.no)
  // 20,000 questions make pages of 200, so the second page begins with number 201. The navigator
  // is held to the same 200.
  expect([numbers().length, numbers()[0]]).toEqual([200, '1'])
  fireEvent.click(act('hw-next')!)
  expect([numbers().length, numbers()[0]]).toEqual([200, '201'])
  fireEvent.click(act('hw-nav-toggle')!)
  expect(document.querySelectorAll('[data-act="hw-nav-chip"]')).toHaveLength(200)
})
