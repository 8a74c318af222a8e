/*
 * Switches between two views of the checked homework: the detailed report and the quick marking on
 * the photos. The kept pick, the features of the homework's type and the assignment together give
 * `view`, which decides both the buttons at the top and what is drawn below. `generate` builds the
 * button for requesting work, once for the top and once for `LessonReport`, which places it where
 * it is needed.
 */
import { BUTTONS, tabName } from '../../../common/names'
import type { Assignment } from '../../../common/records/assignment'
import { lectureReportOf } from '../../assignment/display'
import { typeFeatureIds, useTypeFeatures } from '../../assignment/features'
import { MarkPane } from '../../marking/MarkPane'
import { wasChecked } from '../../../common/assignment/checked'
import { Segmented } from '../../ui/controls/Segmented'
import { useKept } from '../../pane/boardHost'
import { GenerateButton } from '../GenerateButton'
import { PaneHead } from '../PaneHead'
import { PaneWork } from '../PaneWork'
import { shownLesson, type LessonView } from '../shown'
import { useNoteArrival } from '../useNoteArrival'
import { generateLesson, LESSON_GEN_ITEMS } from './lessonRequests'
import { TutorButton } from './TutorButton'
import { LessonReport } from './LessonReport'

/** What went wrong and why: quickly on the paper itself, or question by question. */
export function LessonPane({ assignment }: { assignment: Assignment }) {
  const { images, homeworkMark, type, board } = assignment
  // Feeds nothing but the hidden element at the top; `LessonReport` works out for itself whether
  // there is a report.
  const report = lectureReportOf(board).kind === 'report'
  const typeFeatures = useTypeFeatures()
  const features = typeFeatureIds(typeFeatures, type)
  // Without this feature the switch between the views isn't drawn at all.
  const marks = features.has('var:homeworkMark')
  // The tab name is asked for the type `other`, not for the type of this assignment, so the label
  // doesn't vary with the homework.
  useNoteArrival(assignment, tabName('lesson', 'other'), wasChecked(assignment))
  // Quick marking needs photos of the answers. With none, its choice is disabled and its title
  // points to the tab for handing in, and the top bar has no generate button.
  const answers = images.after.length > 0
  const [picked, setPicked] = useKept<LessonView>('lesson', () => 'detail')
  // The pick is kept as the pupil made it, but the switch and the content go by `view`, so both
  // agree even where the pick itself can't be shown.
  const view = shownLesson(typeFeatures, assignment, picked)

  // Without `main` it makes the button for the top; with an `act` it makes the one offered in
  // place of a report that isn't there yet.
  const generate = (main?: { act: string }) => (
    <GenerateButton
      assignment={assignment}
      pane="lesson"
      items={LESSON_GEN_ITEMS}
      main={main}
      onPick={(keys) => void generateLesson(assignment, keys)}
    />
  )
  return (
    <>
      <PaneHead tab="lesson">
        {marks && (
          <Segmented
            size="s"
            label="看法"
            value={view}
            onValue={setPicked}
            choices={[
              {
                value: 'detail',
                label: '作答详评',
                title: '作答详评：逐题详解 + 你的作答对错分析（检查结果）',
                'data-act': 'lesson-view-detail',
                'data-on': view === 'detail' ? '1' : '0',
              },
              {
                value: 'mark',
                label: BUTTONS.quickMark,
                title: answers
                  ? `卷面快批：左边看照片、右边看每道题的对错与解析${homeworkMark?.questions.length ? '（已批过，可直接看结果）' : ''}`
                  : `先到「${tabName('submit', type)}」页上传作答照片，再来批改`,
                disabled: !answers,
                'data-act': 'lesson-view-mark',
                'data-has-mark': homeworkMark ? '1' : '0',
                'data-on': view === 'mark' ? '1' : '0',
              },
            ]}
          />
        )}
        {view === 'detail' && (
          <>
            {/* Shows nothing; it tells from outside what there is to talk about. */}
            <span
              hidden
              data-act={report ? 'lecture-bar' : 'lecture-hint'}
              data-lecture={report ? 'report' : 'none'}
              data-after={images.after.length}
              data-missing={board?.missingBlocks?.includes('讲评报告') ? '1' : '0'}
            />
            {features.has('var:lectureWrong') && <TutorButton assignment={assignment} />}
            {answers && generate()}
          </>
        )}
      </PaneHead>
      {view === 'mark' ? (
        <MarkPane assignment={assignment} />
      ) : (
        <>
          <PaneWork assignment={assignment} makes={['report', 'lessonScript']} />
          <LessonReport
            assignment={assignment}
            shown={features.has('var:lectureReport')}
            generate={generate({ act: 'gen-lesson' })}
          />
        </>
      )}
    </>
  )
}
