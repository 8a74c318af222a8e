import { lazy, Suspense } from 'react'
import { DayColumn } from './DayColumn'
import { StartPage } from './StartPage'
import { Skeleton } from '../ui/controls/Skeleton'
import { cx } from '../ui/controls/cx'
import { useDay, useSelectedAssignment } from './day'
import { useHome } from './homeView'
import styles from './HomeView.module.css'

// Fetched together with this room, since nearly every day opens on a board.
const panel = import('../board/BoardPanel')
const BoardPanel = lazy(async () => ({ default: (await panel).BoardPanel }))

/** The pupil's afternoon: the day's homework on the left, the chosen one on the right. */
export function HomeView() {
  const assignment = useSelectedAssignment()
  const loaded = useDay((state) => state.loaded)
  const registering = useHome((state) => state.registering)
  const folded = useHome((state) => state.folded)
  return (
    <div className={cx(styles.home, folded && styles.folded)}>
      <DayColumn />
      <section className={styles.desk}>
        {!loaded ? (
          <Coming />
        ) : assignment && !registering ? (
          <Suspense fallback={<Coming />}>
            <BoardPanel key={assignment.id} assignment={assignment} />
          </Suspense>
        ) : (
          <StartPage />
        )}
      </section>
    </div>
  )
}

const Coming = () => <Skeleton lines={6} className={styles.coming} />
