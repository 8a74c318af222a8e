/*
 * Lays the photos of the pupil's answers beside the report about them. `LessonReport` chooses
 * between a notice that the type has no report, `NoReport` with its reasons and next steps, and
 * `Report` with the page itself. In `Report`, a chosen question chip becomes a jump within the
 * page and is also kept on the host for the tutor. A lecture that is playing overrides that jump,
 * since it leads the page by itself.
 */
import { useRef, useState, type ReactNode } from 'react'
import { reportGap } from '../../../common/assignment/checked'
import { BUTTONS, tabName } from '../../../common/names'
import { resolveAutoExec } from '../../../common/assignment/types'
import type { Assignment, LectureNavItem } from '../../../common/records/assignment'
import { useSettings } from '../../window/settings'
import { lectureReportOf } from '../../assignment/display'
import { hasTab, useTypeFeatures } from '../../assignment/features'
import { useWorkOn } from '../../assignment/products'
import { isAssignmentDone } from '../../../common/assignment/done'
import { isClosed } from '../../assignment/records'
import { assignmentExportBase } from '../../images/fileNames'
import { PhotoStage } from '../../photo/PhotoStage'
import { HtmlPageCard } from '../../rich/page/HtmlPageCard'
import { usePageFind } from '../../rich/page/PageFindBox'
import { Button } from '../../ui/controls/Button'
import { Chip, Chips } from '../../ui/controls/Chip'
import { cx } from '../../ui/controls/cx'
import { Empty } from '../../ui/controls/Empty'
import { Note } from '../../ui/controls/Note'
import { Verdict } from '../../ui/controls/Verdict'
import { pageViewer } from '../../viewer/open'
import { answerPhotos } from '../../photo/answerPhotos'
import { useBoardHost } from '../../pane/boardHost'
import { useTutor } from '../Tutor'
import { useKeepChosenInView } from '../useKeepChosenInView'
import { REPORT_NAME } from './lessonRequests'
import styles from './LessonReport.module.css'

const enlarge = pageViewer(tabName('lesson', 'paper'))

type LessonReportProps = {
  assignment: Assignment
  /** Whether this type of homework has a report. */
  shown: boolean
  /**
   * A ready-made button from the pane. It reaches the screen only through `NoReport`, and there
   * only when answers exist and no check is expected to start by itself.
   */
  generate: ReactNode
}

/** The pupil's answers beside what is said about them. */
export function LessonReport({ assignment, shown, generate }: LessonReportProps) {
  const host = useBoardHost()
  // With no photos the column beside the report is left out, along with the style that makes room
  // for it.
  const photos = answerPhotos(assignment)
  const { board } = assignment
  const { kind, html } = lectureReportOf(board)
  const grades = useWorkOn(assignment, 'report')
  // A note above the report tells what it lacks. Only the `partial` one is held back while the
  // check is at work; others stay even then.
  const gap = reportGap(assignment)
  // What grows is no part that stays so.
  const state = grades && gap?.key === 'partial' ? undefined : gap
  return (
    <div data-act="lesson-row" className={cx(styles.row, photos.length > 0 && styles.withPhotos)}>
      {photos.length > 0 && (
        <div data-act="lesson-photos" className={styles.photos}>
          <PhotoStage photos={photos} actPrefix="ls-stage" cropSolve={{ onSolve: host.askPicture }} />
        </div>
      )}
      <div data-pane="lesson" className={styles.report}>
        {!shown ? (
          <Empty data-act="lesson-report-off" title={`这一档没有勾「${REPORT_NAME}」`} />
        ) : kind === 'none' ? (
          <NoReport assignment={assignment} generate={generate} />
        ) : (
          <Report assignment={assignment} html={html}>
            {state && (
              <Note data-act={`lesson-${state.key}`} className={styles.outdated}>
                {state.text}
              </Note>
            )}
          </Report>
        )}
      </div>
    </div>
  )
}

type QuestionChipsProps = {
  items: readonly LectureNavItem[]
  /**
   * The position in `items`, not the question number; -1 means that none is chosen.
   */
  chosen: number
  onChoose: (at: number) => void
}

/** An exam has more questions than there is room above its report, so they scroll. */
function QuestionChips({ items, chosen, onChoose }: QuestionChipsProps) {
  const row = useRef<HTMLDivElement>(null)
  // Finds the chosen chip by `aria-pressed`, so the selector depends on how `Chip` marks the one
  // that is `on`.
  useKeepChosenInView(row, '[aria-pressed=true]', chosen)
  return (
    <Chips ref={row} data-act="lecture-nav" role="group" aria-label="跳到某一题" className={styles.nav}>
      {items.map(({ no, label, verdict, heading }, at) => {
        // With an empty label and the number 3 the chip reads 「第 3 题」, and without a heading its
        // title becomes 「跳到第 3 题」.
        const name = label || `第 ${no} 题`
        return (
          <Chip
            key={at}
            data-act="lecture-nav-item"
            data-no={no}
            data-v={verdict}
            title={heading || `跳到${name}`}
            on={at === chosen}
            icon={<Verdict verdict={verdict} signOnly />}
            onClick={() => onChoose(at)}
          >
            {name}
          </Chip>
        )
      })}
    </Chips>
  )
}

type ReportProps = { assignment: Assignment; html: string; children: ReactNode }

function Report({ assignment, html, children }: ReportProps) {
  const host = useBoardHost()
  const { follow } = useTutor()
  const find = usePageFind(html, '搜索')
  // `seq` counts the choices, so choosing the same question twice is still a new jump: the third
  // chip clicked two times gives `at` 2 with `seq` 1 and then 2. While it is 0 nothing was chosen
  // and the page isn't moved.
  const [jump, setJump] = useState({ at: -1, heading: '', seq: 0 })
  const items = assignment.board?.lectureNav ?? []
  return (
    <>
      {items.length > 0 && (
        <QuestionChips
          items={items}
          chosen={jump.at}
          onChoose={(at) => {
            // `at` comes from walking through this same list, so the entry exists.
            setJump({ at, heading: items[at]!.heading, seq: jump.seq + 1 })
            // For the tutor, who is asked about ‹这题›.
            host.kept.set('report-question', items[at])
          }}
        />
      )}
      <div className={styles.text}>
        {children}
        <HtmlPageCard
          {...find}
          code={html}
          grow
          fileBase={assignmentExportBase(assignment)}
          onFullscreen={enlarge}
          onSelText={host.onSelText}
          locate={follow ?? (jump.seq > 0 ? { heading: jump.heading, sentence: '' } : null)}
          locateMode={follow ? 'follow' : 'jump'}
          locateSeq={jump.seq}
        />
      </div>
    </>
  )
}

/**
 * Explains why there is no report and offers the next step. The order of the cases matters: work
 * under way comes first, then homework closed without photos, and the rest is sorted by whether
 * answers exist and whether checks start by themselves.
 */
function NoReport({ assignment, generate }: { assignment: Assignment; generate: ReactNode }) {
  const host = useBoardHost()
  const submit = tabName('submit', assignment.type)
  const answers = assignment.images.after.length > 0
  const grades = useWorkOn(assignment, 'report')
  // The summary is offered for closed homework only if this type has the `weak` tab to go to.
  const summed = hasTab(useTypeFeatures(), assignment.type, 'weak')
  // Governs the wording below, while `comes` governs the generate button. With automatic checks on
  // and photos handed in, the button stays away until the homework is done, and then appears if no
  // check is at work.
  const byItself = useSettings((settings) => resolveAutoExec(assignment, settings).lectureReport)
  // What was handed in and isn't being looked at was stopped or has failed: nothing comes by itself any more.
  const comes = byItself && !(answers && isAssignmentDone(assignment))
  if (grades) {
    return (
      <Empty
        data-act="lesson-pending"
        title={grades === 'running' ? '检查结果生成中…' : '等着检查'}
        text={
          grades === 'running' ? '老师正在看你的作答，一两分钟就好。' : '前面的事做完，老师就来看你的作答。'
        }
      />
    )
  }
  // Closed homework is told apart here because the general case below would send the pupil to hand
  // in photos, which takes reopening the homework first.
  if (!answers && isClosed(assignment)) {
    return (
      <Empty
        data-act="lesson-empty"
        title="这份作业没有作答照片，所以没有检查"
        text={`想检查的话，先到「${submit}」页点「${BUTTONS.undone}」，再拍照上传。`}
      >
        {summed && (
          <Button look="main" onClick={() => host.go('weak')}>
            去归纳总结
          </Button>
        )}
      </Empty>
    )
  }
  // Without answers the button leads to handing in, whatever the setting. With answers it is
  // `generate`, unless a check is still to come by itself, in which case there is no button at
  // all.
  return (
    <Empty
      data-act="lesson-empty"
      title={byItself ? '还没有作后检查' : '本作业未开启作后检查的自动解析'}
      text={
        <span data-act="lesson-empty-tip">
          {answers ? (
            `照片已交上。需要检查时，点「${BUTTONS.generate}」。`
          ) : byItself ? (
            <>
              上交作业后，自动生成作后检查
              <br />
              {`到「${submit}」页传作业照片并确认，这里会自动出现整体检查与评价。`}
            </>
          ) : (
            `先到「${submit}」页传作业照片，再回来点「${BUTTONS.generate}」。`
          )}
        </span>
      }
    >
      {!answers ? (
        <Button look="main" onClick={() => host.go('submit')}>
          去上交作业
        </Button>
      ) : (
        !comes && generate
      )}
    </Empty>
  )
}
