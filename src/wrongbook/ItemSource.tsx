/*
 * Shows where a wrong question comes from: subject, day, the first photo of the answers and the
 * title of the homework. The photo and the button below it both lead to `onOpen`. What appears
 * depends on `assignment` and `known` together, since a missing homework may be gone or may just
 * not have come yet.
 */
import { tabName } from '../../common/names'
import type { AssignmentBrief } from '../../common/records/assignment'
import type { WrongItem } from '../../common/records/study'
import { dayLabel } from '../../common/time/labels'
import { titleOrHeading } from '../assignment/display'
import { subjectOf } from '../assignment/wrongStats'
import { Picture } from '../images/Picture'
import { Button } from '../ui/controls/Button'
import styles from './ItemSource.module.css'

/**
 * Taken from the tab's own name, so that the hints on the photo and the button agree with it.
 */
const LESSON = tabName('lesson', 'paper')

type ItemSourceProps = {
  item: WrongItem
  /**
   * Missing both while the homework is loading and when it no longer exists; only `known` tells
   * these apart.
   */
  assignment?: AssignmentBrief
  /** False while the homework is still on its way, so that none is called deleted too early. */
  known: boolean
  onOpen: () => void
}

/** The homework in which a question went wrong. */
export function ItemSource({ item, assignment, known, onOpen }: ItemSourceProps) {
  // Undefined when there is no homework and also when it has no photos. The markup then says that
  // photos are missing only if the homework itself is there.
  const [photo] = assignment?.images.after ?? []
  return (
    <div className={styles.source}>
      <div className={styles.when}>
        <b>{subjectOf(item)}</b> <span>{dayLabel(item.date)}</span>
      </div>
      {photo ? (
        <button
          type="button"
          data-act="wb-photo"
          title={`打开这份作业的「${LESSON}」`}
          className={styles.photo}
          onClick={onOpen}
        >
          <Picture name={photo} alt="作答第 1 张" />
        </button>
      ) : (
        assignment && <span className={styles.none}>没有上交照片</span>
      )}
      {known && (
        <div title="这份作业的标题" className={styles.title}>
          {assignment ? titleOrHeading(assignment) : '（这份作业已不在了）'}
        </div>
      )}
      {assignment && (
        <Button
          look="plain"
          size="s"
          data-act="wb-open-board"
          title={`打开这份作业的看板，并直接翻到「${LESSON}」页`}
          onClick={onOpen}
        >
          去看这份作业
        </Button>
      )}
    </div>
  )
}
