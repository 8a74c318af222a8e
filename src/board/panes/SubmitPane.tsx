/*
 * Shows what was handed in for an assignment, with the buttons to upload more or to declare it
 * done. An assignment that is neither done nor has any work gets an inviting empty state; every
 * other one gets the photos, the files and the buttons, each part under its own condition.
 * SubmitNote appears in both layouts and reads its message by assignment id from the submit notes,
 * while Earned heads the second layout once the assignment is done.
 */
import { BUTTONS } from '../../../common/names'
import { PartyPopper } from 'lucide-react'
import type { Assignment } from '../../../common/records/assignment'
import { isChecked, useTypeFeatures } from '../../assignment/features'
import { hasTaskForAnswers } from '../../assignment/photos'
import { isClosed } from '../../assignment/records'
import { useWorkOn } from '../../assignment/products'
import { isAssignmentDone } from '../../../common/assignment/done'
import { AttachmentList } from '../../submit/AttachmentList'
import { PastStars } from '../../reward/PastStars'
import { DoneButton } from '../../submit/DoneButton'
import { useSubmitNotes } from '../../submit/notes'
import { UploadButtons } from '../../submit/UploadButtons'
import { Empty } from '../../ui/controls/Empty'
import { Note } from '../../ui/controls/Note'
import { Busy } from '../../ui/controls/Spinner'
import { answerPhotos } from '../../photo/answerPhotos'
import { PhotoThumbs } from '../PhotoThumbs'
import styles from '../../submit/SubmitPane.module.css'

/** Where the pupil hands in what he made, and has earned his "done". */
export function SubmitPane({ assignment }: { assignment: Assignment }) {
  // submitFiles may be absent and then counts as an empty list; images.after is read without such
  // a default.
  const { id, type, images, submitFiles = [] } = assignment
  const features = useTypeFeatures()
  const done = isAssignmentDone(assignment)
  const empty = images.after.length === 0 && submitFiles.length === 0
  // Decides which button takes the lead in the second layout: uploading while this is true, "done"
  // otherwise, so exactly one of them has it.
  const unanswered = hasTaskForAnswers(assignment)
  const shared = { assignment, features }

  // Both parts matter. With no photos and no files, an unfinished assignment stops here, but a
  // done one goes on, since its praise is drawn only in the layout below.
  if (empty && !done) {
    return (
      <div data-pane="submit">
        <Empty
          data-act="submit-empty"
          title="还没有上传作业成果"
          text={
            isChecked(features, type)
              ? '把做完的作业上传上来，进行作后检查、归纳总结，分析做的对不对、错在哪儿、为什么会错。'
              : '把做完的作业上传上来，再回头看看这次学会了什么。'
          }
        >
          <div className={styles.start}>
            <SubmitNote id={id} />
            <UploadButtons {...shared} lead />
            <DoneButton {...shared} lead={false} />
            <PastStars assignment={assignment} />
          </div>
        </Empty>
      </div>
    )
  }
  // Photos and files are tested apart, so either may appear without the other. PastStars shows
  // only while the assignment isn't done, and the note on reopening depends on isClosed, not on
  // `done`.
  return (
    <div data-pane="submit" className={styles.pane}>
      {done && <Earned assignment={assignment} />}
      {images.after.length > 0 && (
        <PhotoThumbs
          assignment={assignment}
          list="after"
          group={answerPhotos(assignment)}
          act="submit"
          data-act="submit-photos"
          aria-label="作答照片"
        />
      )}
      {unanswered && (
        <Note data-act="submit-task-photos">
          这些是登记时拍的作业照片。传上做完的照片后，这里就只留做完的。
        </Note>
      )}
      {submitFiles.length > 0 && <AttachmentList id={id} files={submitFiles} />}
      <div data-act="submit-cta" className={styles.cta}>
        <SubmitNote id={id} />
        <UploadButtons {...shared} lead={unanswered} />
        <DoneButton {...shared} lead={!unanswered} />
        {isClosed(assignment) && (
          <Note data-act="submit-closed">{`想补交或者交订正，先点「${BUTTONS.undone}」。`}</Note>
        )}
      </div>
      {!done && <PastStars assignment={assignment} />}
    </div>
  )
}

/**
 * role="status" lets screen readers announce the praise when it appears, without taking the focus.
 */
function Earned({ assignment }: { assignment: Assignment }) {
  // A truthy value means the report is being worked on: 'running' says that the answers are being
  // looked at now, any other that it will be soon. Without such work the text suggests looking
  // back instead.
  const grading = useWorkOn(assignment, 'report')
  return (
    <div role="status" className={styles.earned}>
      <PartyPopper aria-hidden size={36} />
      <p>
        <b>这份作业交上来了，做得好！</b>
        {grading
          ? `老师${grading === 'running' ? '正在' : '等一会儿就'}看你的作答，看完就能知道哪里对、哪里要再想想。`
          : '歇一口气，再看看这次学会了什么。'}
      </p>
    </div>
  )
}

/** Stands above the buttons: what is below them is out of sight on a low screen. */
function SubmitNote({ id }: { id: string }) {
  // Picks out this assignment's entry alone; other assignments' notes are no concern of this one.
  const note = useSubmitNotes((notes) => notes[id])
  if (!note) return null
  // Busy is dealt with first, so the tone handed to Note below is never 'busy'.
  if (note.tone === 'busy') return <Busy data-act="submit-note">{note.text}</Busy>
  return (
    <Note data-act="submit-note" tone={note.tone}>
      {note.text}
    </Note>
  )
}
