/*
 * Lists the files of one direction under a heading with their number, a page at a time. The rows
 * come from the parent's status, narrowed to the chosen day, and the row actions are passed
 * through unchanged. Without rows it shows either the way to bind the parents or a sentence that
 * fits the direction and the day.
 */
import { BUTTONS, settingsPlace } from '../../common/names'
import type { ParentStatus } from '../../common/records/parent'
import { Button } from '../ui/controls/Button'
import { Pager } from '../ui/controls/Pager'
import { usePages } from '../ui/controls/pages'
import { Sprout } from '../ui/controls/Sprout'
import { openSettingsAt, SETTINGS_SECTIONS } from '../window/openSettings'
import { ALL_DAYS } from './DayQuery'
import { FileRow, type FileActions } from './FileRow'
import { fileRows, rowKey, type ParentFileRow } from './files'
import styles from './ParentFilesView.module.css'

const FILES_PAGE_SIZE = 10

type FileListProps = {
  kind: ParentFileRow['kind']
  status: ParentStatus
  day: string
  actions: FileActions
  /**
   * The key of the row being prepared for printing, in the form that rowKey gives, so that just
   * that row shows as busy.
   */
  printing: string
}

const TITLES = { inbox: '家长发的文件', sent: '我发送的文件' }

/** The files that went one way, ten to a page. */
export function FileList({ kind, status, day, actions, printing }: FileListProps) {
  // These are the rows of all pages, so the heading counts 23 files even while 10 are shown.
  const rows = fileRows(status, kind, day)
  // The day is passed along so that another day starts on its first page; page 3 of the full list
  // may not exist there.
  const { shown, pager } = usePages(rows, FILES_PAGE_SIZE, day)
  return (
    <section data-act={`fs-sec-${kind}`} className={styles.files}>
      <h2>{`${TITLES[kind]}（${rows.length}）`}</h2>
      {rows.length > 0 ? (
        <div role="list">
          {shown.map((row) => (
            <FileRow key={rowKey(row)} row={row} actions={actions} printing={printing === rowKey(row)} />
          ))}
        </div>
      ) : kind === 'inbox' && !status.linked ? (
        <Unlinked />
      ) : (
        <p data-act={`fs-empty-${kind}`} className={styles.empty}>
          {EMPTY[kind][day ? 'day' : 'all']}
        </p>
      )}
      {rows.length > FILES_PAGE_SIZE && <Pager short counted prefix={`fs-pager-${kind}`} {...pager} />}
    </section>
  )
}

/**
 * Picked by direction, then by whether a day is set. The inbox texts appear only when linked, as
 * the call to bind comes first, even with a day chosen.
 */
const EMPTY = {
  inbox: {
    day: `这一天没有收到文件，点「${ALL_DAYS}」恢复查看所有记录。`,
    all: '还没有收到家长发来的文件。家长在「Pelomi家长」小程序里发送，这里 1 分钟内就能看到。',
  },
  sent: {
    day: `这一天没有发送记录，点「${ALL_DAYS}」恢复查看所有记录。`,
    all: `还没有发送过文件。交作业时点「${BUTTONS.sendToParents}」，发出的每一份都会记在这里。`,
  },
}

const Unlinked = () => (
  <div className={styles.unlinked}>
    <Sprout />
    <p data-act="fs-unlinked">
      {`还没有绑定家长小程序：到「${settingsPlace('parent')}」生成配对码，家长在小程序里输入即可。`}
    </p>
    <Button look="main" onClick={() => openSettingsAt(SETTINGS_SECTIONS.parent)}>
      去绑定
    </Button>
  </div>
)
