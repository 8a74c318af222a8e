import { useEffect, useState } from 'react'
import { Note, Problem } from '../ui/controls/Note'
import { Skeleton } from '../ui/controls/Skeleton'
import { useEscape } from '../ui/layers/useEscape'
import { goHome } from '../window/navigation'
import { DayQuery } from './DayQuery'
import { FileList } from './FileList'
import { refreshParentLink, useParentLink } from './link'
import styles from './ParentFilesView.module.css'
import { useFileActions } from './useFileActions'

/** What the parents sent, to be looked at and printed, and what they were sent. */
export function ParentFilesView() {
  const { status, problem } = useParentLink()
  const [day, setDay] = useState('')
  const { message, setMessage, ...files } = useFileActions()
  useEscape(goHome, 'modal')
  useEffect(() => void refreshParentLink(), [])
  return (
    <div data-act="fs-view" className={styles.room}>
      <header className={styles.head}>
        <DayQuery
          day={day}
          onDay={(next) => {
            setDay(next)
            // What went wrong before says nothing about the files that come now.
            setMessage((now) => (now?.tone === 'wrong' ? undefined : now))
          }}
          onMissing={(text) => setMessage({ tone: 'wrong', text })}
        />
        {message && (
          <Note data-act="fs-msg" tone={message.tone}>
            {message.text}
          </Note>
        )}
      </header>
      <div className={styles.lists}>
        {problem && <Problem data-act="fs-unread">{problem}</Problem>}
        {status ? (
          <>
            <FileList kind="inbox" status={status} day={day} {...files} />
            <FileList kind="sent" status={status} day={day} {...files} />
          </>
        ) : (
          !problem && <Skeleton lines={6} />
        )}
      </div>
    </div>
  )
}
