import type { Assignment } from '../../../common/records/assignment'
import { isJobActive, rewritesContent } from '../../assignment/display'
import { PaneHead } from '../PaneHead'
import { PaneWork } from '../PaneWork'
import { BeforePhotos } from './BeforePhotos'
import { ContentCard } from './ContentCard'
import { InfoForm } from './InfoForm'
import styles from './ContentPane.module.css'

/** What the homework asks: its text, and beside it the photos and facts that it came from. */
export const ContentPane = ({ assignment }: { assignment: Assignment }) => (
  <>
    <PaneHead tab="content" />
    <PaneWork
      assignment={assignment}
      matches={(job) =>
        // Text that was written by hand since settles an older failure.
        rewritesContent(job) && (isJobActive(job) || job.updatedAt > (assignment.contentEditedAt ?? 0))
      }
    />
    <div className={styles.columns}>
      <ContentCard assignment={assignment} />
      <aside className={styles.side}>
        <BeforePhotos assignment={assignment} />
        <InfoForm assignment={assignment} />
      </aside>
    </div>
  </>
)
