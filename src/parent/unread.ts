/** Files from the parents that the pupil has not looked at yet. */
import type { ParentFileEvent } from '../../common/records/parent'
import { setCount } from '../window/counts'
import { currentModule, useNavigation } from '../window/navigation'
import { showToast } from '../window/toast'
import { bridge } from '../bridge'
import { refreshParentLink } from './link'

const LAST_SEEN = 'fs-last-seen'
const unread = new Set<number>()

const noteSeen = () => localStorage.setItem(LAST_SEEN, String(Date.now()))

async function countMissed(): Promise<void> {
  const status = await refreshParentLink()
  if (!status?.linked || !Array.isArray(status.inbox)) return
  const seen = Number(localStorage.getItem(LAST_SEEN)) || 0
  for (const { id, createdAt } of status.inbox) if ((createdAt || 0) > seen) unread.add(id)
  setCount('files', unread.size)
}

function arrived({ id, fileName }: ParentFileEvent): void {
  void refreshParentLink()
  if (currentModule() !== 'files') {
    unread.add(id)
    setCount('files', unread.size)
  }
  noteSeen()
  showToast(`家长发来文件「${fileName}」，到「发文件」页查看、下载或打印`)
}

/** Follows arriving files; answers the function that ends it. */
export function watchParentFiles(): () => void {
  const ends = [
    bridge.onParentFile(arrived),
    bridge.onParentChanged(() => void refreshParentLink()),
    useNavigation.subscribe(({ module }, before) => {
      if (module !== 'files' || before.module === 'files') return
      unread.clear()
      setCount('files', 0)
      noteSeen()
    }),
  ]
  void countMissed()
  return () => ends.forEach((end) => end())
}
