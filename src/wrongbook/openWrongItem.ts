/** The windows about one wrong item, for any screen that shows it. */
import { late } from '../ui/late'
import type { WrongItem } from '../../common/records/study'
import { showOverlay } from '../window/overlays'
import type { PhotoStageItem } from '../photo/PhotoStage'

const CauseGraphWindow = late(async () => (await import('./causes/CauseGraphWindow')).CauseGraphWindow)
const WrongMasterWindow = late(async () => (await import('./master/WrongMasterWindow')).WrongMasterWindow)
const MasteryCheckDialog = late(async () => (await import('./check/MasteryCheckDialog')).MasteryCheckDialog)

/**
 * `stem` is the question as it is shown, `whole` all of it, which a model needs to explain it, and `photos` are those of
 * the pupil's answers.
 */
export type Shown = { item: WrongItem; stem: string; whole: string; photos: readonly PhotoStageItem[] }

/** Every question has windows of its own: a minimised one holds what the pupil did in it. */
const keyOf = (kind: string, { id, photos = [] }: WrongItem, words: string) =>
  [kind, id, words, ...photos].join(' ')

/** The causes of a mistake as a map, with room for the pupil's own summary. */
export const openCauseGraph = (shown: {
  item: WrongItem
  selfSummary: string
  onSummarySubmit: (text: string) => void
}): void => void showOverlay(CauseGraphWindow, shown, keyOf('cause-graph', shown.item, shown.item.question))

/** Explains the question thoroughly. What it writes is stored with the item, also when the window is long closed. */
export const openWrongMaster = (shown: Shown): void =>
  void showOverlay(WrongMasterWindow, shown, keyOf('wrong-master', shown.item, shown.stem))

/** Asks the pupil before an item counts as mastered; `onPass` is called once, when he has passed. */
export const openMasteryCheck = (shown: Shown & { onPass: () => void }): void =>
  void showOverlay(MasteryCheckDialog, shown, keyOf('mastery-check', shown.item, shown.stem))
