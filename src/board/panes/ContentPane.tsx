import type { Assignment } from '../../../common/records/assignment'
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
      makes={['content']}
      // What failed after the photos were read is no matter of this pane, and text written by hand settles the rest.
      matters={({ updatedAt }) =>
        !assignment.contentRecognized && updatedAt > (assignment.contentEditedAt ?? 0)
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
