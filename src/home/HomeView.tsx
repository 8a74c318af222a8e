import { lazy, Suspense } from 'react'

import { DayColumn } from './DayColumn'
import { StartPage } from './StartPage'
import { Spinner } from '../ui/controls/Spinner'
import { Skeleton } from '../ui/controls/Skeleton'
import { cx } from '../ui/controls/cx'
import { useDay, useSelectedAssignment } from './day'
import { useHome } from './homeView'
import styles from './HomeView.module.css'

const BoardPanel = lazy(() =>
  import('../board/BoardPanel').then((module) => ({ default: module.BoardPanel })),
)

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
          <Skeleton lines={6} />
        ) : assignment && !registering ? (
          <Suspense fallback={<Spinner />}>
            <BoardPanel key={assignment.id} assignment={assignment} />
          </Suspense>
        ) : (
          <StartPage />
        )}
      </section>
    </div>
  )
}
