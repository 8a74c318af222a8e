/** What the main window loads and listens to from its first moment on, in this order. */
import type { JobEvent } from '../../common/records/job'
import type { DataKind } from '../../common/records/study'
import { todayStr } from '../../common/time/date'
import { clearAllContentStreams, appendContentStream, clearContentStream } from '../assignment/contentStream'
import { isJobActive } from '../assignment/display'
import { bridge, canUse } from '../bridge'
import { refreshAskBag } from '../askbag/items'
import { refreshWrongItems } from '../wrongbook/items'
import { watchMainChat } from '../chat/watch'
import { watchCompanion } from '../companion/watch'
import { followToday, reloadDay, watchToday } from '../assignment/day'
import { watchBrokenPictures } from '../images/brokenPictures'
import { endVoice } from '../voice/hold'
import { watchParentSummary } from '../parent/daily'
import { watchParentFiles } from '../parent/unread'
import { settleStars } from '../assignment/stars'
import { reloadJobs, showProgress, useJobs } from '../window/jobs'
import { watchSettingsRequests } from '../window/openSettings'
import { useNavigation } from '../window/navigation'
import { tell } from '../window/overlays'
import { loadSettings } from '../window/settings'

/** What the numbers of the navigation and the stars stand on. */
function refreshWaiting(): void {
  void refreshWrongItems()
  void refreshAskBag()
}

/** Once the homework has its text, that is shown, without what the model said around it while it read. */
async function showBlock({ id, block }: Extract<JobEvent, { type: 'job-block' }>): Promise<void> {
  await reloadDay()
  const job = useJobs.getState().jobs.find((one) => one.id === id)
  if (block === 'content' && job?.targetId) clearContentStream(job.targetId)
}

function onJobEvent(event: JobEvent): void {
  if (event.type === 'job-progress') return showProgress(event)
  if (event.type === 'job-stream')
    return appendContentStream(event.targetId, event.chunk, event.which === 'after' ? 'after' : 'before')
  if (event.type === 'job-block') return void showBlock(event)
  if (event.targetId) clearContentStream(event.targetId)
  const known = reloadJobs()
  void reloadDay()
  refreshWaiting()
  // While a first check runs, the stars for flawless work wait for it.
  if (event.type === 'job-end') void known.then(() => settleStars({ animate: true }))
}

function onDataChanged(kinds: DataKind[]): void {
  if (kinds.includes('askbag')) void refreshAskBag()
  if (kinds.includes('settings')) void loadSettings()
  if (!kinds.includes('wrong')) return
  void refreshWrongItems()
  void settleStars({ animate: true })
}

const comeBack = () => {
  if (document.visibilityState !== 'visible') return
  followToday()
  refreshWaiting()
}

/** Answers the function that ends every subscription. */
export function startMainWindow(): () => void {
  void reloadDay()
  if (canUse('getSettings')) void loadSettings()
  const now = Date.now()
  // A check that the end of the application interrupted goes on, and flawless work waits for it.
  const days = [todayStr(now), todayStr(now - 24 * 3600_000)]
  void reloadJobs().then(() => settleStars({ days }))
  refreshWaiting()
  const ends = [
    watchMainChat(),
    // Nobody is heard by a window that he has closed, nor called from it.
    bridge.onWindowAway(() => endVoice()),
    watchCompanion(),
    bridge.onDataChanged(onDataChanged),
    bridge.onJobEvent(onJobEvent),
    useJobs.subscribe(({ jobs }) => {
      if (!jobs.some(isJobActive)) clearAllContentStreams()
    }),
    bridge.onPhotosLeftOut((count, why) => void tell(`${count} 张照片没有加进来`, why)),
    watchBrokenPictures(),
    watchParentFiles(),
    watchParentSummary(),
    watchToday(),
    useNavigation.subscribe(refreshWaiting),
    watchSettingsRequests(),
  ]
  document.addEventListener('visibilitychange', comeBack)
  window.addEventListener('focus', comeBack)
  return () => {
    ends.forEach((end) => end())
    document.removeEventListener('visibilitychange', comeBack)
    window.removeEventListener('focus', comeBack)
  }
}
