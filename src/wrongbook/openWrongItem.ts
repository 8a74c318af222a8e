/** The windows about one wrong item, for any screen that shows it. */
import type { WrongItem, WrongMastery } from '../../common/records/study'
import { showToast } from '../app/toast'
import type { PhotoStageItem } from '../photo/PhotoStage'

/** `stem` is the question as it is shown, `photos` those of the pupil's answers. */
type Shown = { item: WrongItem; stem: string; photos: readonly PhotoStageItem[] }

const soon = () => showToast('这一步还在准备，做好后就能用。')

/** The causes of a mistake as a map, with room for the pupil's own summary. */
export const openCauseGraph = (_: {
  item: WrongItem
  selfSummary: string
  onSummarySubmit: (text: string) => void
}): void => soon()

/** Explains the question thoroughly. */
export const openWrongMaster = (_: Shown & { onSaved: (id: string, mastery: WrongMastery) => void }): void =>
  soon()

/** A few spoken questions, after which an item counts as mastered. */
export const openMasteryCheck = (_: Shown & { onPass: () => void }): void => soon()
