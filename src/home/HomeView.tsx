import { late } from '../ui/late'
import { DayColumn } from './DayColumn'
import { StartPage } from './StartPage'
import { Problem } from '../ui/controls/Note'
import { Skeleton } from '../ui/controls/Skeleton'
import { ErrorBoundary } from '../ui/errors/ErrorBoundary'
import { cx } from '../ui/controls/cx'
import { useDay, useSelectedAssignment } from '../assignment/day'
import { useHome } from './homeState'
import styles from './HomeView.module.css'

// Fetched together with this room, since nearly every day opens on a board.
const panel = import('../board/BoardPanel')
const BoardPanel = late(async () => (await panel).BoardPanel)

/** The pupil's afternoon: the day's homework on the left, the chosen one on the right. */
export function HomeView() {
  const assignment = useSelectedAssignment()
  const loaded = useDay((state) => state.loaded)
  const registering = useHome((state) => state.registering)
  const folded = useHome((state) => state.folded)
  return (
    <div data-dock-room className={cx(styles.home, folded && styles.folded)}>
      <DayColumn />
      <section className={styles.desk}>
        {!loaded ? (
          <Coming />
        ) : assignment && !registering ? (
          // One homework that can't be shown leaves the others within reach.
          <ErrorBoundary key={assignment.id} where="作业">
            <BoardPanel assignment={assignment} meanwhile={<Coming />} />
          </ErrorBoundary>
        ) : (
          <StartPage />
        )}
      </section>
    </div>
  )
}

function Coming() {
  const problem = useDay((state) => state.problem)
  return (
    <div className={styles.coming}>
      {problem ? <Problem data-act="day-unread">{problem}</Problem> : <Skeleton lines={6} />}
    </div>
  )
}
