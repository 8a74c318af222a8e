/*
 * Shows the photos of a homework beside its questions, starts or repeats the marking, and lets the
 * pupil judge single questions. The marking itself lives outside the component, under the
 * homework's id: `useMarking` delivers its state, `openMarking` is called once on mounting and
 * `runMarking` on a press, so a running job survives the pane. From the current mark the pane
 * derives questions, pages, gaps and failure on each render. Both columns share one selection, and
 * `select` is where a press on a photo or in the navigator leads. Input is held together with the
 * mark it was made for and carried over when a new one arrives.
 */
import { BUTTONS, tabName } from '../../common/names'
import { useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { Assignment, HomeworkMarkPage } from '../../common/records/assignment'
import { useBoardHost, useKept } from '../pane/boardHost'
import { Button } from '../ui/controls/Button'
import { cx } from '../ui/controls/cx'
import { Empty } from '../ui/controls/Empty'
import { usePages } from '../ui/controls/pages'
import { Pager } from '../ui/controls/Pager'
import { Note } from '../ui/controls/Note'
import { Panel } from '../ui/controls/Panel'
import { Skeleton } from '../ui/controls/Skeleton'
import { Busy } from '../ui/controls/Spinner'
import { SplitPane } from '../ui/controls/SplitPane'
import { jobErrorText } from '../window/requestError'
import { useEscape } from '../ui/layers/useEscape'
import { MarkedPage, pictureOf } from './MarkedPage'
import { openMarking, progressText, runMarking, useMarking } from './markings'
import { Navigator } from './Navigator'
import { NONE, onQuestions, OPEN_QUESTION, type OnQuestions } from './onQuestions'
import type { Size } from './positions'
import { QuestionCard } from './QuestionCard'
import { revealPhoto, scrollToTop } from './scrolling'
import { hasOtherPhotos, markTally, missedPhotos } from './verdicts'
import styles from './MarkPane.module.css'

/** No paper has so many questions; a service in a loop has answered with thousands. */
const SHOWN_AT_ONCE = 200

/** The marked photos of finished homework, and question by question what came of it. */
export const MarkPane = ({ assignment }: { assignment: Assignment }) => (
  <Pane key={assignment.id} assignment={assignment} />
)

/**
 * Mounted with the homework's id as its key, so another homework starts with fresh state and runs
 * the opening effect again. Without the key, selection and sizes of the previous homework would
 * stay.
 */
function Pane({ assignment }: { assignment: Assignment }) {
  const { id, title, images, type } = assignment
  const submit = tabName('submit', type)
  const host = useBoardHost()
  const marking = useMarking(id)
  const { running, progress, reviewing } = marking
  // The live marking goes first; the record that was passed in fills the gap until there is one,
  // and may be older than what is stored.
  const mark = marking.mark ?? assignment.homeworkMark
  const questions = mark?.questions ?? []
  const { shown, pager } = usePages(questions, SHOWN_AT_ONCE)
  // A mark without pages, such as a stored failure, falls back to the uploaded photos, so they can
  // be seen before anything was marked.
  const pages: HomeworkMarkPage[] = mark?.pages.length
    ? mark.pages
    : images.after.map((source) => ({ source }))
  // Not told while a marking runs, nor without questions, as there are then no verdicts that could
  // be out of date.
  const isOutdated = !running && questions.length > 0 && hasOtherPhotos(pages, images.after)
  // A failure of an earlier day is told again, since its record holds nothing else.
  const earlier = !running && mark?.error
  // A live failure brings its own `retry`, which may be something other than a marking: after a
  // verdict that couldn't be stored it stores the verdict again. The failure from the record can
  // only be followed by a new marking.
  const failure =
    marking.failure ??
    (earlier ? { text: jobErrorText(earlier), retry: () => void runMarking(assignment) } : undefined)

  // The effect runs once for each mounting, yet the event reads the assignment of the latest
  // render. With `assignment` as a dependency instead, each new record object would open the
  // marking again.
  const begin = useEffectEvent(() => void openMarking(assignment))
  useEffect(() => begin(), [])

  const [selected, setSelected] = useState<number>()
  /** For the tutor, who is asked about ‹这题›; what the pupil presses must not move away under his finger. */
  const open = (no: number) => host.kept.set(OPEN_QUESTION, { mark, by: new Map([[no, true]]) })
  // Filled by the photos through `onSize`, under the name of the picture. Keyed by name and not by
  // page, a size can't be taken for that of another picture after a new marking.
  const [sizes, setSizes] = useState<Record<string, Size>>({})
  // Pressing a question replaces the whole map, so at most one question is being judged. The mark
  // is stored beside it because numbers mean something just within their own mark.
  const [judging, setJudging] = useState<OnQuestions<true>>(NONE)
  const [typed, setTyped] = useKept<OnQuestions<string>>('notes', () => NONE)
  // Translates from the mark that the input was made for to the present one. If the first page
  // goes and its one question with it, what was entered for question 3 is found under 2.
  const judged = useMemo(() => onQuestions(judging, mark), [judging, mark])
  const notes = useMemo(() => onQuestions(typed, mark), [typed, mark])
  const [side, setSide] = useState(46)
  const photos = useRef<HTMLDivElement>(null)
  const results = useRef<HTMLDivElement>(null)

  // Shows one question in both columns. The number must belong to a question of the list: its
  // index gives the page of cards, so index 450 leads to floor(450 / 200) + 1 = 3.
  const select = (no: number) => {
    open(no)
    const at = questions.findIndex((question) => question.no === no)
    // The card may stand on a page that isn't rendered yet. Flushing puts it into the document
    // before the lines below look for it; with an ordinary update they would search the old page.
    flushSync(() => {
      setSelected(no)
      pager.onValue(Math.floor(at / SHOWN_AT_ONCE) + 1)
    })
    scrollToTop(results.current, `[data-act="hw-question"][data-no="${no}"]`)
    revealPhoto(
      photos.current,
      `[data-page="${questions[at]?.page}"]`,
      `[data-act="hw-box"][data-no="${no}"]`,
    )
  }

  const [full, setFull] = useState(false)
  const root = useRef<HTMLDivElement>(null)
  // A manual popover isn't closed by the browser on Esc, so the key is handled here, and just
  // while the pane is full.
  useEscape(() => setFull(false), 'popup', full)
  // The browser's own top layer covers the window from any place in the page, without a new start of the pane.
  useLayoutEffect(() => {
    // Has to come after the commit, since `showPopover` throws on an element without the `popover`
    // attribute. Where the browser lacks the method, the class alone does the covering. Leaving
    // needs no call: taking the attribute away hides the popover.
    if (full && root.current && 'showPopover' in root.current) root.current.showPopover()
  }, [full])

  // Turning by the pager starts the new page at its top. `select` calls the pager directly
  // instead, as it scrolls to a card of its own.
  const turnTo = (page: number) => {
    pager.onValue(page)
    if (results.current) results.current.scrollTop = 0
  }

  // A photo keeps its marks whichever page of cards is open, so a box can lead to a card on
  // another page. Past 200 marks on one photo just those of the open page are drawn: with 20,000
  // on one photo, 200 boxes.
  const marksOn = (page: number) => {
    const marks = questions.filter((question) => question.page === page)
    return marks.length > SHOWN_AT_ONCE ? shown.filter((question) => question.page === page) : marks
  }

  const missed = mark ? missedPhotos(mark) : []
  // `missedPhotos` counts from 1 and `at` from 0, hence the addition. A photo without questions is
  // told as such even if it is also unfinished. The remark about the count above is added only
  // when there are questions, since the tally is absent otherwise.
  const gapOf = (page: HomeworkMarkPage, at: number) => {
    if (missed.includes(at + 1))
      return `这一张没有批出题目${questions.length ? '，不在上面的题数里' : ''}。要是照片上有题，自己再检查一遍。`
    return page.unfinished ? '这一张可能没有批完，后面的题也许漏了。' : ''
  }

  // Undefined until the photo has reported its size, and for a page without a corrected picture.
  // The card gets its picture on the render that follows `onSize`.
  const pictureFor = (page: number) => {
    const marked = pages[page]
    const size = marked && sizes[pictureOf(marked)]
    return marked?.corrected && size ? { name: pictureOf(marked), size } : undefined
  }

  return (
    <div
      ref={root}
      data-act="hw-pane"
      data-full={full ? '1' : '0'}
      popover={full ? 'manual' : undefined}
      className={cx(styles.pane, full && styles.full)}
    >
      <header className={styles.head}>
        <h3 data-act="hw-title">卷面批改</h3>
        {questions.length > 0 && <Tally {...markTally(questions)} missed={missed} />}
        {running && <Busy data-act="hw-progress">{progressText(progress)}</Busy>}
        {questions.length > 0 && (
          <Navigator questions={shown} reviewing={reviewing} selected={selected} onSelect={select} />
        )}
        {questions.length > SHOWN_AT_ONCE && <Pager short counted prefix="hw" {...pager} onValue={turnTo} />}
        {images.after.length > 0 && (
          <span className={styles.acts}>
            {isOutdated && <Note data-act="hw-outdated">照片换过了，这是换之前的批改</Note>}
            {!running && (
              <Button
                data-act="hw-run"
                look={isOutdated ? 'quiet' : mark ? 'plain' : 'main'}
                title={mark ? '重新提交这批照片再批一次（会再计一次费）' : '开始批改这批照片（按页计费）'}
                onClick={() => void runMarking(assignment)}
              >
                {mark ? BUTTONS.markAgain : BUTTONS.mark}
              </Button>
            )}
            <Button
              data-act="hw-full"
              data-on={full ? '1' : '0'}
              title={
                full ? '退出全屏（也可以按 Esc）' : '铺满整个窗口看卷面与逐题结果（正在跑的批改不会中断）'
              }
              onClick={() => setFull(!full)}
            >
              {full ? '退出全屏' : '全屏'}
            </Button>
          </span>
        )}
      </header>
      {pages.length === 0 ? (
        <Empty data-act="hw-no-photo" title={`这份作业还没有上交照片，先在「${submit}」页传上来再批。`}>
          <Button look="main" onClick={() => host.go('submit')}>
            去上交照片
          </Button>
        </Empty>
      ) : (
        <SplitPane
          className={styles.columns}
          value={side}
          onValue={setSide}
          min={25}
          max={70}
          side={
            <div ref={photos} data-act="hw-photos" className={styles.photos}>
              {pages.map((page, index) => (
                <MarkedPage
                  key={`${index}:${pictureOf(page)}`}
                  page={page}
                  index={index}
                  title={title}
                  submit={submit}
                  questions={marksOn(index)}
                  gap={gapOf(page, index)}
                  size={sizes[pictureOf(page)]}
                  onSize={(name, size) => setSizes((all) => ({ ...all, [name]: size }))}
                  selected={selected}
                  onSelect={select}
                />
              ))}
              {pages.some(({ corrected }) => corrected) &&
                questions.some(({ points }) => points.length >= 3) && (
                  <p className={styles.tip}>点照片上的框或题号，右侧会跳到那道题。</p>
                )}
            </div>
          }
        >
          <div ref={results} data-act="hw-result" className={styles.results}>
            {failure && (
              <Panel tone="wrong" role="alert" data-act="hw-error" className={styles.error}>
                <strong>批改没成功</strong>
                <p>{failure.text}</p>
                <Button
                  look={host.leadsOn ? 'quiet' : 'main'}
                  data-act="hw-retry"
                  disabled={running}
                  onClick={failure.retry}
                >
                  再试一次
                </Button>
              </Panel>
            )}
            {running && questions.length === 0 && (
              <div data-act="hw-skeleton" className={styles.wait}>
                <p>{progressText(progress)}</p>
                <Skeleton lines={3} />
                <p className={styles.tip}>可以先去看别的，批改会继续，回来就能看到结果。</p>
              </div>
            )}
            {!running && !failure && questions.length === 0 && (
              <Empty
                data-act="hw-empty"
                art={null}
                title={
                  mark?.pages.length
                    ? '这次批改没有找到题目'
                    : `还没有批改结果。点上方「${mark ? BUTTONS.markAgain : BUTTONS.mark}」开始。`
                }
                text={mark?.pages.length ? '照片上有题的话，换一张清楚、端正的照片再批改。' : undefined}
              />
            )}
            {shown.map((question, i) => (
              // A new marking counts anew.
              <div
                key={`${mark?.at} ${question.no}`}
                className={styles.slot}
                onClickCapture={() => open(question.no)}
              >
                <QuestionCard
                  assignmentId={id}
                  question={question}
                  picture={pictureFor(question.page)}
                  selected={question.no === selected}
                  reviewing={reviewing.includes(question.no)}
                  judging={judged.has(question.no)}
                  onJudge={() =>
                    setJudging(judged.has(question.no) ? NONE : { mark, by: new Map([[question.no, true]]) })
                  }
                  note={notes.get(question.no) ?? ''}
                  onNote={(note) => setTyped({ mark, by: new Map(notes).set(question.no, note) })}
                />
                {i === shown.length - 1 && <div data-act="hw-tail" />}
              </div>
            ))}
          </div>
        </SplitPane>
      )}
    </div>
  )
}

/**
 * Tied to the result of `markTally`, so the counts can be spread into the component as they are.
 */
type TallyProps = ReturnType<typeof markTally> & { missed: readonly number[] }

/**
 * The numbers in `missed` already count from 1 and are printed unchanged: [2, 3] ends the line
 * with 第 2、3 张没批到, and an empty list adds nothing.
 */
const Tally = ({ total, correct, wrong, blank, missed }: TallyProps) => (
  <span data-act="hw-tally" className={styles.tally}>
    共 {total} 题 · <b className={styles.right}>对 {correct}</b> · <b className={styles.wrong}>错 {wrong}</b>{' '}
    · 未作答 {blank}
    {missed.length > 0 && ` · 第 ${missed.join('、')} 张没批到`}
  </span>
)
