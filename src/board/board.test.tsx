/*
 * Tests the homework board as a pupil meets it, by rendering it in a DOM and pressing elements
 * found through their data-act names. A fake bridge stands in for storage and the job service: it
 * answers from a few module variables, and its writes replace the stored record. A test usually
 * calls open, changes the stored record or the jobs, publishes that through the useDay or useJobs
 * store, and then reads the page. Requests gather in calls, log entries in ops and questions to
 * the board in asked, so a test can also check what was sent and in which order.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Assignment, TutorScript } from '../../common/records/assignment'
import type { Job } from '../../common/records/job'
import type { OpEntry } from '../../common/records/ledger'
import type { WrongItem } from '../../common/records/study'
import { OverlayLayer } from '../shell/OverlayLayer'
import { refreshWrongItems } from '../wrongbook/items'
import { closeOverlay, useOverlays } from '../window/overlays'
import { useJobs } from '../window/jobs'
import { useToast } from '../window/toast'
import { isOwnText } from '../../common/assignment/ownText'
import { makeAssignment, type KnownFields } from '../assignment/records'
import { fakeBridge } from '../bridge'
import { companion } from '../companion/watch'
import { useDay } from '../assignment/day'
import { findTerm, setFindTerm } from '../rich/page/PageFindBox'
import { HereContext } from '../ui/layers/here'
import { useNavigation } from '../window/navigation'
import { BoardDialog } from './BoardDialog'
import { BoardPanel } from './BoardPanel'
import type { AskSeed, TabKey } from '../pane/boardHost'
import { commitReadAloud } from './commitReadAloud'
import { BOARD_OVERLAY, openBoard } from './openBoard'
import { generateLesson } from './panes/lessonRequests'

/**
 * Lies one day before the date that beforeEach puts into useDay, so the boards here belong to
 * another day than the one the pupil has chosen.
 */
const DAY = '2026-03-05'
/**
 * The record that the fake bridge hands out. Changes replace the object instead of altering it, so
 * a board that holds the former one needs a store update or a fresh load to see them.
 */
let stored: Assignment
let jobs: Job[]
let wrong: WrongItem[]
/**
 * While true, patching the record and setting the state of a wrong item both fail; the other calls
 * of the bridge keep working.
 */
let broken: boolean
const ops: OpEntry[] = []
const asked = vi.fn()
const calls: string[] = []
/**
 * Isn't reset between tests, so job ids stay unique throughout the run.
 */
let made = 0

/**
 * Reads the id of the stored record at the time of the call, so that record has to exist first.
 * Without meta the member is left out altogether, not set to undefined.
 */
const job = (kind: Job['kind'], meta?: Job['meta']): Job => ({
  id: `j${++made}`,
  kind,
  targetId: stored.id,
  status: 'running',
  progress: { done: 0, total: 1, label: '' },
  createdAt: 1,
  updatedAt: 1,
  ...(meta && { meta }),
})

// Leaves the stored record as it was; each test has to set its own, through open or directly,
// before anything asks the bridge for it.
beforeEach(() => {
  jobs = []
  wrong = []
  broken = false
  // Emptied in place, because the bridge functions and the tests share these very arrays.
  ops.length = calls.length = 0
  asked.mockReset()
  useDay.setState({ date: '2026-03-06', assignments: [] })
  useJobs.setState({ jobs: [] })
  fakeBridge({
    listAssignments: async (date) => (!date || date === stored.date ? [stored] : []),
    getAssignment: async () => stored,
    // Fails before the assignment, so a broken write leaves the stored record untouched.
    patchAssignment: async (_, patch) => {
      if (broken) throw new Error('磁盘满了')
      return (stored = { ...stored, ...patch } as Assignment)
    },
    listJobs: async () => jobs,
    jobSnapshot: async () => ({ running: null, pending: 0, ids: [] }),
    listWrongItems: async () => wrong,
    listAskBagItems: async () => [],
    setWrongItemState: async () => {
      if (broken) throw new Error('磁盘满了')
    },
    // Notes the pane and the keys that are switched on: map with { list: true, brief: false }
    // becomes "map list". The new job replaces the former ones, and listJobs reports it from then
    // on.
    regenPane: async (_, pane, items) => {
      calls.push(`${pane} ${Object.entries(items ?? {}).flatMap(([key, on]) => (on ? [key] : []))}`)
      jobs = [job('analyze-assignment', { regenPane: pane })]
      return jobs[0]!
    },
    // Notes force and contentOnly in this order, so "analyze false true" is an unforced request
    // for the content alone. The job it returns is marked as content only whatever was asked.
    analyzeAssignment: async (_id, _count, force, contentOnly) => {
      calls.push(`analyze ${force} ${contentOnly}`)
      jobs = [job('analyze-assignment', { contentOnly: true })]
      return jobs[0]!
    },
    gradeAssignment: async () => {
      calls.push('grade')
      jobs = [job('grade-assignment')]
      return jobs[0]!
    },
    // Notes pane and mode, as in "lesson fast".
    tutorAssignment: async (_, pane, mode) => {
      calls.push(`${pane} ${mode}`)
      jobs = [job('tutor', { pane, mode })]
      return jobs[0]!
    },
    opAppend: async (entry) => {
      ops.push(entry as OpEntry)
      return true
    },
    loadKbSession: async () => null,
    listKbSessions: async () => [],
    saveKbSession: async () => true,
    // Notes the question and then fails, so the tests can count questions without having to supply
    // an answer.
    askBoard: async (request) => {
      asked(request)
      throw new Error('没有网络')
    },
  })
})
// Unmounts before the bridge goes, so whatever the components do while they are taken down still
// finds the fake one.
afterEach(() => {
  cleanup()
  fakeBridge(null)
})

/**
 * The type claims that the element exists, but the result is null when it doesn't; many tests
 * compare with null for that reason. With several matches it is the first in the document.
 */
const $ = (name: string) => document.querySelector<HTMLElement>(`[data-act="${name}"]`)!
const press = (name: string) => fireEvent.click($(name))

/**
 * Makes a record with a default title and subject, which the given fields override, and renders it
 * as a dialog. The dialog receives the object of this moment; assigning another one to stored
 * later doesn't by itself render anything again.
 */
function open(known: KnownFields, tab?: TabKey, seed?: AskSeed) {
  stored = makeAssignment(DAY, { title: '第 3 课', subject: '数学', ...known })
  const onClose = vi.fn()
  render(<BoardDialog assignment={stored} tab={tab} seed={seed} onClose={onClose} />)
  return onClose
}
/**
 * Gives undefined when no board tab is selected. The data-act prefix keeps out the inner tabs of a
 * pane, whose names begin differently, such as kb-tab-map.
 */
const shownTab = () =>
  document.querySelector('[role=tab][aria-selected=true][data-act^=board-tab]')?.textContent

// The first case asks for a tab that the type lacks and gets another instead of an empty board;
// the last names no tab and gets the first step.
it.each<[string, TabKey | undefined, string]>([
  ['recite', 'lesson', '背诵登记'],
  ['paper', 'lesson', '作后检查'],
  ['other', 'companion', '开始做作业'],
  ['paper', undefined, '试卷练习登记'],
])('a board of type %s that is opened at %s shows %s', (type, tab, label) => {
  open({ type }, tab)
  expect(shownTab()).toBe(label)
  // Log entries are for presses, so being opened at a tab must not leave one.
  expect(ops).toEqual([])
})

it('writes down each press of a tab by its plain name, also of the one that is open', () => {
  open({ type: 'copy' })
  press('board-tab-submit')
  press('board-tab-submit')
  expect(ops.map(({ action, detail }) => `${action} ${detail}`)).toEqual([
    'nav.tab 作业上交',
    'nav.tab 作业上交',
  ])
})

it('writes down what arrives on the tab that is shown, and nothing that was there already', async () => {
  open({ type: 'paper', content: '1. 解方程', board: { previewBrief: '<p>清单</p>' } }, 'map')
  press('kb-tab-map')
  // Clears what the press above has logged, so the next expectation sees nothing but the arrival.
  ops.length = 0
  // The mind map comes in while its tab is shown and is logged once. The brief was there from the
  // start, so it adds no entry until its own tab is pressed.
  stored = { ...stored, board: { ...stored.board, knowledgeMap: '- 方程' } }
  await act(async () => useDay.setState({ assignments: [stored] }))
  expect(ops.map(({ detail }) => detail)).toEqual(['思维导图'])
  press('kb-tab-preview')
  expect(ops.map(({ detail }) => detail)).toEqual(['思维导图', '知识清单'])
})

it('asks at once about a summary, but not about a tab that the type has not', async () => {
  open({ type: 'paper', content: '1. 解方程' }, undefined, {
    tab: 'weak',
    text: '我总结好了',
    focus: '第1题',
  })
  // The seed names its own tab, so the board opens there although no tab was passed.
  expect(shownTab()).toBe('归纳总结')
  await waitFor(() => expect(asked).toHaveBeenCalledTimes(1))
  cleanup()
  open({ type: 'recite' }, undefined, { tab: 'lesson', text: '为什么？', focus: '' })
  expect(shownTab()).toBe('背诵登记')
  expect($('bv-ask-dock')).toBeNull()
  // The mock isn't reset between the two boards. A count that stays at 1 therefore shows that the
  // second seed was dropped, although its text was a proper question.
  expect(asked).toHaveBeenCalledTimes(1)
})

it('shows one strongest button on every tab, and never two', () => {
  const session = { mode: 'silent' as const, startedAt: 1, endedAt: 2, shots: 0, plannedMinutes: 0 }
  // Visits the six tabs of a paper with the given fields and one failed job, and returns the texts
  // of the enabled main buttons for each tab. Several on one tab are joined by a comma, so two of
  // them turn up as "A,B" and don't equal the expected single name.
  const tabs = (known: Partial<Assignment>, failed: Job['kind']) => {
    open({ type: 'paper' })
    // The fields are laid over the record after opening, since open takes only the members that
    // makeAssignment knows. The failed job is built after this and so carries the right id.
    stored = { ...stored, ...known }
    act(() => useDay.setState({ assignments: [stored] }))
    act(() => useJobs.setState({ jobs: [{ ...job(failed), status: 'failed', error: '超时' }] }))
    const found = (['content', 'map', 'companion', 'submit', 'lesson', 'weak'] as const).map((tab) => {
      press(`board-tab-${tab}`)
      return [...document.querySelectorAll('[data-look=main]:enabled')].map(({ textContent }) => textContent)
    })
    cleanup()
    return found.map((names) => names.join())
  }
  // Work that has answer photos but wasn't handed in, so the last two tabs are expected to lead
  // back to handing in rather than to offer a check.
  const worked = {
    content: '1. 解方程',
    contentRecognized: true,
    images: { before: ['1.jpg'], after: ['2.jpg'] },
    companionLog: [session],
    board: { knowledgeMap: '# 方程' },
  }
  const way = ['下一步：知识大纲', '下一步：开始答题', '下一步：试卷练习上交']
  expect(tabs(worked, 'grade-assignment')).toEqual([
    ...way,
    expect.stringContaining('确认该作业已完成'),
    '去上交作业',
    '去上交作业',
  ])
  // While the text is being edited, saving must be the one strong button, so the usual step to the
  // next tab has to give way.
  open({ type: 'paper', content: '1. 解方程' })
  press('content-edit')
  const strongest = [...document.querySelectorAll('[data-look=main]:enabled')]
  expect(strongest.map(({ textContent }) => textContent)).toEqual(['保存'])
  press('content-edit-cancel')
  cleanup()
  const empty = {
    images: { before: ['1.jpg'], after: [] },
    contentRecognized: false,
    analysisStatus: 'failed' as const,
  }
  // Looks at the first three tabs alone: with recognition failed and no text, the content tab
  // offers the retry, the map tab manual generation, and the companion tab the way back to the
  // content.
  expect(tabs(empty, 'analyze-assignment').slice(0, 3)).toEqual(['重试', '手动生成', '去登记内容'])
})

it.each(['recite', 'reading', 'preview'])('promises no check of a homework of type %s', async (type) => {
  open({ type })
  const tabs = [...document.querySelectorAll<HTMLElement>('[role=tab][data-act^=board-tab]')]
  for (const tab of tabs) {
    fireEvent.click(tab)
    // Lets pending promises and the renders they cause finish, so text that appears late is
    // searched too.
    await act(async () => {})
    // Searches the whole page and not just the open pane, which covers tab labels and next-step
    // buttons as well.
    expect(document.body.textContent).not.toMatch(/作后检查|直接检查/)
    expect($('submit-send-parent')).toBeNull()
  }
})

it('leads homework that was handed in without photos past the check', () => {
  // Handed in but without answer photos, so there is nothing to check and the next step has to
  // skip the check tab.
  open({ type: 'other', studyStatus: 'submitted' }, 'submit')
  expect($('board-next').textContent).toBe('下一步：归纳总结')
  press('board-tab-lesson')
  expect($('lesson-empty').textContent).toContain('更改为未完成状态')
  fireEvent.click(screen.getByText('去归纳总结'))
  expect(shownTab()).toBe('归纳总结')
})

it.each([false, true])(
  'says how to hand in more only while that is closed (done before: %s)',
  (directDone) => {
    open(
      { type: 'paper', studyStatus: 'submitted', directDone, images: { before: [], after: ['1.jpg'] } },
      'submit',
    )
    // The notice and the disabled camera button must go together: both are there with directDone
    // false, and neither with true.
    expect([!!$('submit-closed'), $('submit-capture').matches(':disabled')]).toEqual([
      !directDone,
      !directDone,
    ])
  },
)

it('promises no check by itself once one was stopped', () => {
  // Photos are handed in, yet no check is running and no report exists. The text must then point
  // to the button instead of promising that a check will come.
  open({ type: 'other', studyStatus: 'submitted', images: { before: [], after: ['1.jpg'] } }, 'lesson')
  expect($('lesson-empty-tip').textContent).toBe('照片已交上。需要检查时，点「手动生成」。')
  expect($('lesson-empty').querySelector('button')!.textContent).toBe('手动生成')
})

it('shows the record as it is now, though it lies on another day', async () => {
  open({ type: 'paper' })
  expect($('content-card-status').textContent).toBe('还没有内容')
  stored = { ...stored, content: '1. 解方程\n2. 画图' }
  // An empty day list gives the board no copy of the record, so the new content has to come from
  // the bridge.
  act(() => useDay.setState({ assignments: [] }))
  // Two numbered lines make 2 questions, and 6 characters, a line break and 5 more make 12, with
  // the spaces counted.
  await waitFor(() => expect($('content-card-status').textContent).toBe('2 道题 · 12 字'))
})

it('opens a record of an earlier version that lacks most members', async () => {
  // The cast hides from the type checker that all but three members are missing; makeAssignment is
  // passed over on purpose, as it would fill them in.
  stored = { id: 'old', date: DAY, type: 'paper' } as Assignment
  render(<OverlayLayer />)
  await act(() => openBoard('old'))
  await waitFor(() => expect($('content-title')).not.toBeNull())
  expect($('content-photo-count').textContent).toContain('0')
  // The overlay store outlives the test and beforeEach doesn't clear it, so the board has to be
  // taken off here.
  act(() => useOverlays.setState({ list: [] }))
})

it('is as the pupil left it after a look at another tab', () => {
  open({ type: 'paper', images: { before: [], after: ['a.jpg'] } }, 'map')
  stored = { ...stored, homeworkMark: { at: 1, pages: [], questions: [] } }
  // Leaves one thing behind on each of three tabs: a typed title, the practice view and the
  // marking view. The tabs are then visited again in another order to see that none was lost.
  press('board-tab-content')
  fireEvent.change($('content-title'), { target: { value: '第 5 课' } })
  press('board-tab-map')
  press('kb-tab-practice')
  press('board-tab-lesson')
  press('lesson-view-mark')
  press('board-tab-map')
  expect($('practice-empty')).not.toBeNull()
  press('board-tab-lesson')
  expect($('hw-pane')).not.toBeNull()
  press('board-tab-content')
  expect(($('content-title') as HTMLInputElement).value).toBe('第 5 课')
  // After a look at another homework too.
  cleanup()
  // The new record is again titled 第 3 课, so the typed 第 5 课 can come only from a draft that is
  // kept outside the mounted board.
  open({ type: 'paper' })
  expect(($('content-title') as HTMLInputElement).value).toBe('第 5 课')
})

it('starts each kind of exercises when the pupil comes to it, and keeps it', () => {
  const [practiceMapFlash, practiceMapQuiz] = ['flashcards', 'quiz'].map(
    (id) => `<section id="${id}">题</section>`,
  )
  open({ type: 'paper', board: { practiceMapFlash, practiceMapQuiz } }, 'map')
  press('kb-tab-practice')
  // Queried anew at each call, because frames are added while the test runs.
  const pages = () => [...$('practice-host').querySelectorAll('iframe')]
  const [cards, ...others] = pages()
  // With two kinds of exercises there is just one frame at first; the quiz must not load before
  // its tab is pressed.
  expect(others).toEqual([])
  press('practice-tab-quiz')
  press('practice-tab-flash')
  // Both frames are in place after the return to the flashcards, so leaving a kind doesn't take
  // its frame away.
  expect(pages()).toEqual([cards, expect.anything()])
})

it('keeps what the pupil wrote until it is stored', async () => {
  open({ type: 'paper', content: '旧' })
  press('content-edit')
  // A textarea reports line breaks as a plain \n, so this text is expected back, and stored,
  // without the \r.
  fireEvent.change($('content-edit-area'), { target: { value: '新\r\n文' } })
  broken = true
  press('content-edit-save')
  await waitFor(() => expect(useToast.getState().text).toContain('保存失败'))
  // Leaves the tab after the failed save and comes back: the text must survive both the failure
  // and the change of tab.
  press('board-tab-submit')
  press('board-tab-content')
  expect(($('content-edit-area') as HTMLTextAreaElement).value).toBe('新\n文')
  broken = false
  press('content-edit-save')
  await waitFor(() => expect($('content-edit-area')).toBeNull())
  expect(stored.content).toBe('新\n文')
})

it('follows text that is recognised while the pupil has typed nothing, and asks before it replaces such text', async () => {
  open({ type: 'paper', content: '' })
  const area = () => $('content-edit-area') as HTMLTextAreaElement | null
  // Acts as a recognition that ends while the editor is open: the record gets new text and the day
  // store announces it.
  const recognise = (content: string) => {
    stored = { ...stored, content }
    act(() => useDay.setState({ assignments: [stored] }))
  }
  press('content-edit')
  recognise('1. 解方程')
  // Nothing was typed yet, so the open editor takes over the recognised text, and saving it then
  // needs no question.
  expect(area()!.value).toBe('1. 解方程')
  press('content-edit-save')
  await waitFor(() => expect(area()).toBeNull())
  expect(stored.content).toBe('1. 解方程')

  press('content-edit')
  fireEvent.change(area()!, { target: { value: '1. 解方程组' } })
  recognise('1. 解方程\n2. 画图')
  press('content-edit-save')
  // No OverlayLayer is rendered in this test, so the question is read from the props of the
  // topmost entry in the overlay store and answered by calling its handler.
  const question = () =>
    useOverlays.getState().list.at(-1)?.element.props as { title?: string; onCancel(): void }
  await waitFor(() => expect(question()?.title).toContain('更新过'))
  act(() => question().onCancel())
  // The editor is locked while the question is open; after the refusal the pupil must be able to
  // go on typing.
  await waitFor(() => expect(area()!.readOnly).toBe(false))
  // Refusing changes neither side: the editor keeps what was typed, and the record keeps the newer
  // recognised text.
  expect([area()!.value, stored.content]).toEqual(['1. 解方程组', '1. 解方程\n2. 画图'])
  press('content-edit-cancel')
})

it('asks before a recognition replaces what the pupil wrote, and not before it replaces another one', async () => {
  const photos = { images: { before: ['1.jpg'], after: [] } }
  open({ type: 'paper', content: '我写的', ...photos })
  // Renders the dialogs into the page, so the question can be answered with real presses.
  render(<OverlayLayer />)
  press('content-recognize')
  await waitFor(() => expect($('confirm-cancel')).not.toBeNull())
  press('confirm-cancel')
  await waitFor(() => expect($('confirm-ok')).toBeNull())
  // A refused question must not have sent anything.
  expect(calls).toEqual([])
  press('content-recognize')
  await waitFor(() => expect($('confirm-ok')).not.toBeNull())
  press('confirm-ok')
  await waitFor(() => expect(calls).toEqual(['analyze false true']))
  // Once recognition was agreed to, the text no longer counts as the pupil's own. The second press
  // relies on this.
  expect(isOwnText(stored)).toBe(false)

  act(() => useJobs.setState({ jobs: [] }))
  act(() => useDay.setState({ assignments: [stored] }))
  // Nothing is confirmed this time, so the second entry in calls can only arrive if no question
  // was asked.
  press('content-recognize')
  await waitFor(() => expect(calls).toHaveLength(2))
})

it('no longer tells of a failed recognition once the pupil has written the text', () => {
  open({ type: 'paper' })
  const failed = { ...job('analyze-assignment'), status: 'failed' as const, updatedAt: 5, error: '超时' }
  act(() => useJobs.setState({ jobs: [failed] }))
  expect($('board-failed').textContent).toContain('超时')
  // The edit at 6 is later than the failure at 5, which makes the failure meaningless although the
  // job is still in the store.
  stored = { ...stored, content: '1. 解方程', contentEditedAt: 6 }
  act(() => useDay.setState({ assignments: [stored] }))
  expect($('board-failed')).toBeNull()
})

it('chooses no subject for a homework that has none', async () => {
  open({ type: 'paper', subject: '' })
  fireEvent.change($('content-title'), { target: { value: '第 5 课' } })
  press('content-save')
  await waitFor(() => expect(stored.title).toBe('第 5 课'))
  // Saving the title must not slip in a subject that the pupil didn't choose.
  expect(stored.subject).toBe('')
})

it('says that the facts are saved only when they are', async () => {
  open({ type: 'paper' })
  fireEvent.change($('content-title'), { target: { value: ' 第 4 课 ' } })
  broken = true
  press('content-save')
  // The busy mark goes when the failed save has ended. Only then does the unchanged label show
  // that success wasn't claimed.
  await waitFor(() => expect($('content-save').getAttribute('aria-busy')).toBeNull())
  expect($('content-save').textContent).toBe('保存信息')
  expect(($('content-title') as HTMLInputElement).value).toBe(' 第 4 课 ')
  broken = false
  press('content-save')
  await screen.findByText('已保存')
  // The spaces around the title are cut off on the way into the record, whereas the failed save
  // above left them in the field.
  expect(stored).toMatchObject({ title: '第 4 课', date: DAY, type: 'paper' })
  // The day that the pupil had chosen stays.
  expect(useDay.getState().date).toBe('2026-03-06')
})

it.each([
  ['1. 解方程', ['map list']],
  ['', ['analyze true true']],
])(
  'generates from the content %j by asking for %j, and frees the button when the work ends',
  async (content, sent) => {
    // With text on record the list is asked for directly. Without it the photo has to be read
    // first, so the request is a forced recognition of the content alone.
    open({ type: 'paper', content, images: { before: ['a.jpg'], after: [] } }, 'map')
    render(<OverlayLayer />)
    press('regen-map')
    fireEvent.click($('confirm-check-list'))
    press('confirm-ok')
    await waitFor(() => expect(calls).toEqual(sent))
    await waitFor(() => expect($('regen-map').dataset.busy).toBe('1'))
    // The jobs are ended by a failure, which must free the button just as a success would.
    act(() => useJobs.setState({ jobs: jobs.map((one) => ({ ...one, status: 'failed' as const })) }))
    expect($('regen-map').dataset.busy).toBe('0')
  },
)

it('asks for the lecture together with the report that it is about', async () => {
  stored = makeAssignment(DAY, { images: { before: [], after: ['a.jpg'] } })
  await generateLesson(stored, ['report', 'fast'])
  // The order matters: the lecture explains the mistakes of the report, so the check has to be
  // requested first.
  expect(calls).toEqual(['grade', 'lesson fast'])
})

it.each([
  [['a.jpg', 'b.jpg'], '', ''],
  [['c.jpg', 'b.jpg'], '照片换过了', '检查还没有做完'],
  [['a.jpg'], '第 2 张照片还没有检查完', '检查还没有做完'],
  [[], '这次检查没有做完，下面只有一部分', '检查还没有做完'],
  [undefined, '', ''],
])('says what a report leaves out that covers %j, and praises for nothing', async (covered, told, found) => {
  // Loads the still empty list of wrong items, so that the board knows there are none rather than
  // not knowing yet.
  await refreshWrongItems()
  const board = { lectureReport: '<h2>第 1 题</h2>', lecturePhotos: covered }
  open({ type: 'paper', board, images: { before: [], after: ['a.jpg', 'b.jpg'] } }, 'lesson')
  expect(($('lesson-outdated') ?? $('lesson-partial'))?.textContent ?? '').toContain(told)
  // Every string contains the empty one, so the expectation above proves nothing when no text is
  // expected; this one checks whether a note is there at all.
  expect(!!($('lesson-outdated') ?? $('lesson-partial'))).toBe(told !== '')
  press('board-tab-weak')
  expect($('weak-partial')?.textContent ?? '').toContain(found)
  // Exactly one of the two may appear: praise for having no mistakes would be false as long as
  // part of the work is unchecked.
  expect([!!$('weak-partial'), !!$('weak-empty')]).toEqual([found !== '', found === ''])
})

it.each<[string, Assignment['board'], boolean, string]>([
  ['there is no report yet', undefined, true, '还没有检查完'],
  ['nothing was checked', undefined, false, '生成「作后检查」之后'],
  [
    'it was checked as copied text',
    { lectureReport: '<h2>第 1 页</h2>', lectureNav: [] },
    false,
    '生成「作后检查」之后',
  ],
])('never says that there are no mistakes while %s', async (_, board, checks, told) => {
  await refreshWrongItems()
  open({ type: 'paper', board, images: { before: [], after: ['a.jpg'] } }, 'weak')
  // With a check under way the text speaks of an unfinished check; otherwise it points to the
  // check that has to be generated first.
  act(() => useJobs.setState({ jobs: checks ? [job('grade-assignment')] : [] }))
  expect(($('weak-partial') ?? $('weak-empty')).textContent).toContain(told)
})

it('says that a report is of earlier photos while the new ones are looked at', () => {
  const board = { lectureReport: '<h2>第 1 题</h2>', lecturePhotos: ['a.jpg'] }
  open({ type: 'paper', board, images: { before: [], after: ['b.jpg'] } }, 'lesson')
  // The running check will replace the report, but until then the old one is still on the page and
  // must be marked as being of other photos.
  act(() => useJobs.setState({ jobs: [job('grade-assignment')] }))
  expect($('lesson-outdated').textContent).toContain('照片换过了')
})

it.each([
  ['<h2>第 1 页</h2><h3>漏项</h3><p>没有发现漏抄</p><ul data-copy-errors></ul>', '抄得很仔细'],
  ['<h2>第 1 页</h2><h3>漏项</h3><p>漏了「清」字</p><ul data-copy-errors></ul>', '检查结论看「作后检查」页'],
])('praises copied text only where the check does (%s)', (lectureReport, told) => {
  // Both reports carry the same empty list of copy errors and cover the photo. They differ in the
  // sentence under 漏项 alone, so the list by itself must not be enough for praise.
  const board = { lectureReport, lecturePhotos: ['a.jpg'] }
  open({ type: 'copy', board, images: { before: [], after: ['a.jpg'] } }, 'weak')
  expect($('weak-empty').textContent).toContain(told)
})

it.each<[Job['kind'], Job['meta'], string]>([
  ['grade-assignment', undefined, '检查结果生成中…'],
  ['analyze-assignment', { contentOnly: true }, '识别中… 先把题目读出来'],
  ['analyze-assignment', { regenPane: 'map', regenItems: { brief: true } }, '正在生成'],
  ['analyze-assignment', { practicePane: 'map' }, '正在出练习'],
  ['tutor', { pane: 'lesson', mode: 'fast' }, ''],
])('promises only what a job makes: %s %j', (kind, meta, told) => {
  const images = { before: ['a.jpg'], after: ['b.jpg'] }
  // The record says that analysis is running in all cases, but what is shown has to follow the
  // kind and meta of the job.
  open({ type: 'paper', images, analysisStatus: 'running' })
  act(() => useJobs.setState({ jobs: [job(kind, meta)] }))
  const recognising = $('content-card-status').textContent === '识别中…'
  expect($('content-edit').matches(':disabled')).toBe(recognising)
  press('board-tab-lesson')
  const lesson = $('lesson-pending')?.textContent ?? ''
  press('board-tab-map')
  const map = $('gen-map').textContent
  press('kb-tab-practice')
  const practice = $('practice-coming')?.textContent ?? ''
  // The empty practice view must give way while the text is being read or exercises are on their
  // way, and stay in the other cases.
  expect(!!$('practice-empty')).toBe(!meta?.contentOnly && !practice)
  const all = [recognising ? '识别中…' : '', lesson, map, practice]
  const promises = ['识别中…', '检查结果生成中…', '先把题目读出来', '正在生成', '正在出练习']
  // Filtering keeps the order of promises, so the words expected in a case must follow that order
  // too. An empty expectation is turned into an empty list, since splitting an empty string would
  // give one empty entry.
  expect(promises.filter((promise) => all.join(' ').includes(promise))).toEqual(told ? told.split(' ') : [])
})

it('explains only mistakes of the report that is there', async () => {
  const script = {
    pane: 'lesson',
    mode: 'fast',
    minutes: 5,
    segments: [{ heading: '', text: '第 2 题', node: '' }],
  }
  // Publishes a report and a script with their times. A script fits when it was written after its
  // report: 2 against 1 plays, 2 against 3 is stale, and 4 against 3 fits again.
  const written = (reportAt: number, generatedAt: number) => {
    const tutorScripts = { 'lesson:fast': { ...script, generatedAt } as TutorScript }
    stored = {
      ...stored,
      board: { lectureReport: '<h2>第 1 题</h2>', lectureReportAt: reportAt, tutorScripts },
    }
    act(() => useDay.setState({ assignments: [stored] }))
  }
  open({ type: 'paper', images: { before: [], after: ['a.jpg'] } }, 'lesson')
  written(1, 2)
  press('tutor-cta')
  expect($('tutor-window')).not.toBeNull()
  written(3, 2)
  // The new report closes the open talk and disables its button, as the old script explains
  // mistakes of a report that is gone.
  expect([$('tutor-window'), $('tutor-cta').matches(':disabled')]).toEqual([null, true])
  // The next one begins when it is asked for.
  written(3, 4)
  expect([$('tutor-window'), $('tutor-cta').matches(':disabled')]).toEqual([null, false])
})

it('lets a star fly when the pupil earns one, not when the board opens', async () => {
  await refreshWrongItems()
  open({ type: 'recite' })
  const earn = (change: Partial<Assignment>) => {
    stored = { ...stored, ...change }
    act(() => useDay.setState({ assignments: [stored] }))
  }
  earn({ expression: { quizAt: 1 } })
  // The board is mounted anew with the star already earned. It has to be counted without flying
  // again.
  cleanup()
  render(<BoardDialog assignment={stored} onClose={() => {}} />)
  expect([$('board-stars')?.textContent, $('board-star-fly')]).toEqual(['⭐', null])
  earn({ studyStatus: 'submitted' })
  // Handing in lifts the count from one star to three, and this time the board was open to see it,
  // so a star flies.
  expect([$('board-stars').textContent, $('board-star-fly')?.textContent]).toEqual(['⭐⭐⭐', '⭐'])
})

it('shows the stars for flawless work as soon as its first check has ended', async () => {
  await refreshWrongItems()
  open({ type: 'paper', studyStatus: 'submitted', images: { before: [], after: ['a.jpg'] } })
  const check = (status: Job['status']) =>
    act(() => useJobs.setState({ jobs: [{ ...job('grade-assignment'), status }] }))
  check('running')
  expect($('board-stars')).toBeNull()
  // A failed check has ended too, and since it left no wrong items the stars may be shown.
  check('failed')
  expect($('board-stars')?.textContent).toBe('⭐⭐')
})

it('puts a wrong item back when its new state can not be stored', async () => {
  // The item below is tied to the id of this record, while open makes the record again for the
  // same day. The test needs both to get the same id.
  stored = makeAssignment(DAY)
  wrong = [
    {
      id: 'w1',
      assignmentId: stored.id,
      subject: '数学',
      question: '第1题',
      questionText: '第 1 题',
      reason: '审题漏了条件',
      knowledgePoint: '',
      diagnosis: { kp: [], combo: '', step: '', cause: '', ver: 1 },
      date: DAY,
      state: 'open',
      createdAt: 1,
    },
  ]
  await refreshWrongItems()
  open({ type: 'paper', content: '1. 求斜边的长\n2. 画图' }, 'weak')
  expect($('weak-wrongs-t').textContent).toContain('错点跟踪（1 题）')
  // The text is taken from question 1 of the content, not from the vaguer questionText of the
  // item.
  expect($('weak-wrong-text').textContent).toBe('求斜边的长')
  broken = true
  press('weak-ignore')
  // The label changes at once, before the bridge has answered. The refusal arrives later and has
  // to turn it back and show the reason.
  expect($('weak-ignore').textContent).toBe('↩ 取消忽略')
  await waitFor(() => expect($('weak-wrong-err').textContent).toContain('磁盘满了'))
  expect($('weak-ignore').textContent).toBe('⊘ 忽略此题')

  // What its check has found stays in the book, and is listed, when the homework becomes another type.
  for (const type of ['preview', 'copy']) {
    open({ type, content: '1. 求斜边的长\n2. 画图' }, 'weak')
    expect($('weak-wrongs-t').textContent).toContain('错点跟踪（1 题）')
    expect($('board-tab-weak').textContent).toContain('1')
    expect($('weak-wrong-text').textContent).toBe('求斜边的长')
  }
})

it('ends the coach with its board, whoever closes that, but not when the same board opens anew', async () => {
  stored = makeAssignment(DAY, { content: '1. 求斜边的长' })
  // Makes the companion claim to be running for this record, and replaces stop so that its calls
  // can be counted without any effect.
  const running = vi.spyOn(companion, 'runningId', 'get').mockReturnValue(stored.id)
  const stop = vi.spyOn(companion, 'stop').mockReturnValue(undefined)
  useNavigation.setState({ module: 'wrong' })
  render(<OverlayLayer />)
  await act(() => openBoard(stored.id))
  await waitFor(() => expect(document.querySelector('[data-board]')).not.toBeNull())
  // Opening the same board at another tab must count as the same board, so the coach goes on.
  await act(() => openBoard(stored.id, 'weak'))
  expect(stop).not.toHaveBeenCalled()
  // Closes it through the overlay store and not by a button of the board, so the end of the coach
  // can't depend on the board's own close handler.
  act(() => closeOverlay(BOARD_OVERLAY))
  expect(stop).toHaveBeenCalledOnce()
  // Spies aren't undone by beforeEach, and the module would stay on another room for the tests
  // that follow.
  running.mockRestore()
  stop.mockRestore()
  useNavigation.setState({ module: 'home' })
})

it('adds every run of reading aloud to the record as it is by then, also one whose write failed', async () => {
  stored = makeAssignment(DAY)
  broken = true
  await commitReadAloud(stored.id, { pane: 'map', chars: 20, passed: false, text: '一' })
  broken = false
  // The record changes between the runs; the 7 for preview must survive, so a later write has to
  // build on the record as it is then.
  stored = { ...stored, readAloud: { preview: 7 } }
  // Isn't awaited, so the third run starts while this one is still being written, and neither may
  // overwrite the other.
  void commitReadAloud(stored.id, { pane: 'map', chars: 15, passed: true, text: '二' })
  await commitReadAloud(stored.id, { pane: 'map', chars: 5, passed: false, text: '三' })
  // The count is 20 from the failed write plus 15 and 5, which makes 40. One passed run is enough
  // for mapMatched, and the texts keep the order in which they were read.
  expect(stored.readAloud).toEqual({ preview: 7, map: 40, mapMatched: true, mapText: '一\n二\n三' })
})

it('leaves what is searched in another room alone', () => {
  stored = makeAssignment(DAY, { board: { knowledgeMap: '- 分数' } })
  // The same panel with or without being the room in view, which the context decides.
  const panel = (here: boolean) => (
    <HereContext value={here}>
      <BoardPanel assignment={stored} />
    </HereContext>
  )
  const home = render(panel(true))
  setFindTerm('home', '通分')
  act(() => {
    useNavigation.setState({ module: 'kb' })
    home.rerender(panel(false))
  })
  setFindTerm('kb', '分数')
  const above = render(<BoardDialog assignment={stored} tab="map" onClose={() => {}} />)
  // The dialog above starts without the term of the room below, so its map isn't searched for 分数.
  expect(findTerm('kb')).toBe('')
  above.unmount()
  home.unmount()
  // Closing the dialog gives the room its own term back, while the home term went with the panel
  // it belonged to.
  expect([findTerm('kb'), findTerm('home')]).toEqual(['分数', ''])
  useNavigation.setState({ module: 'home' })
})
