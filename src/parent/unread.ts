/** Files from the parents that the pupil has not looked at yet. */
import { moduleName } from '../window/navigation'
import type { ParentFileEvent, ParentStatus } from '../../common/records/parent'
import { setCount } from '../window/counts'
import { currentModule, useNavigation } from '../window/navigation'
import { showToast } from '../window/toast'
import { bridge } from '../bridge'
import { refreshParentLink, useParentLink } from './link'

const LAST_SEEN = 'fs-last-seen'
/** Their ids, since a clock that was wrong for a while would make old files new. */
const SEEN_FILES = 'fs-seen-files'
const MAX_SEEN = 500
const unread = new Set<number>()

/** While no parent is bound the room lists nothing that could be looked at. */
const showCount = () => setCount('files', useParentLink.getState().status?.linked === false ? 0 : unread.size)

const seenFiles = (): string[] => (localStorage.getItem(SEEN_FILES) ?? '').split(',')

function noteSeen(files: readonly { id: number }[] = []): void {
  localStorage.setItem(LAST_SEEN, String(Date.now()))
  const ids = new Set([...seenFiles(), ...files.map(({ id }) => String(id))])
  localStorage.setItem(SEEN_FILES, [...ids].filter(Boolean).slice(-MAX_SEEN).join())
}

function lastSeen(): number {
  const last = Number(localStorage.getItem(LAST_SEEN)) || 0
  // One from a clock that ran fast would hide everything until then.
  return last > Date.now() ? 0 : last
}

/** Those that came before the window was open. Without a network that may be long after they were sent. */
function countMissed({ linked, inbox }: ParentStatus, seen: number, files: readonly string[]): void {
  if (!linked || !Array.isArray(inbox)) return
  for (const { id, createdAt, savedAt } of inbox)
    if ((savedAt || createdAt || 0) > seen && !files.includes(String(id))) unread.add(id)
}

function arrived(file: ParentFileEvent): void {
  const { id, fileName } = file
  void refreshParentLink()
  if (currentModule() !== 'files') {
    unread.add(id)
    showCount()
  }
  noteSeen([file])
  showToast(`家长发来文件「${fileName}」，到「${moduleName('files')}」页查看、下载或打印`)
}

/** Follows arriving files; answers the function that ends it. */
export function watchParentFiles(): () => void {
  let missed = false
  // A file that arrives now says nothing of those before it.
  let seen = lastSeen()
  const files = seenFiles()
  const ends = [
    bridge.onParentFile(arrived),
    bridge.onParentChanged(() => void refreshParentLink()),
    useParentLink.subscribe(({ status }) => {
      if (!missed && status) countMissed(status, seen, files)
      missed ||= !!status
      showCount()
    }),
    useNavigation.subscribe(({ module }, before) => {
      if (module !== 'files' || before.module === 'files') return
      unread.clear()
      setCount('files', 0)
      seen = Date.now()
      noteSeen(useParentLink.getState().status?.inbox)
    }),
  ]
  void refreshParentLink()
  return () => ends.forEach((end) => end())
}
