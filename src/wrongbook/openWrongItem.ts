/** The windows about one wrong item, for any screen that shows it. */
import { late } from '../ui/late'
import type { WrongItem } from '../../common/records/study'
import { openOverlay } from '../window/overlays'
import type { PhotoStageItem } from '../photo/PhotoStage'

const CauseGraphWindow = late(async () => (await import('./causes/CauseGraphWindow')).CauseGraphWindow)
const WrongMasterWindow = late(async () => (await import('./master/WrongMasterWindow')).WrongMasterWindow)
const MasteryCheckDialog = late(async () => (await import('./check/MasteryCheckDialog')).MasteryCheckDialog)

/**
 * `stem` is the question as it is shown, `whole` all of it, which a model needs to explain it, and `photos` are those of
 * the pupil's answers.
 */
export type Shown = { item: WrongItem; stem: string; whole: string; photos: readonly PhotoStageItem[] }

/** The causes of a mistake as a map, with room for the pupil's own summary. */
export const openCauseGraph = (shown: {
  item: WrongItem
  selfSummary: string
  onSummarySubmit: (text: string) => void
}): void => void openOverlay(CauseGraphWindow, shown, 'cause-graph')

/** Explains the question thoroughly. What it writes is stored with the item, also when the window is long closed. */
export const openWrongMaster = (shown: Shown): void =>
  void openOverlay(WrongMasterWindow, shown, 'wrong-master')

/** What brings back each check that is open, by its question: a minimised one holds answers that nobody sent yet. */
const checks = new Map<string, () => void>()

/** Asks the pupil before an item counts as mastered; `onPass` is called once, when he has passed. */
export function openMasteryCheck(shown: Shown & { onPass: () => void }): void {
  const key = `mastery-check ${shown.item.id} ${shown.stem}`
  const onOpen = (restore: () => void) => {
    checks.set(key, restore)
    return () => void checks.delete(key)
  }
  const restore = checks.get(key)
  if (restore) restore()
  else openOverlay(MasteryCheckDialog, { ...shown, onOpen }, key)
}
