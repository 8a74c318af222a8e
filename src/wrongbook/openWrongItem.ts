/** The windows about one wrong item, for any screen that shows it. A button for one that isn't there stays away. */
import { lazy } from 'react'
import type { WrongItem, WrongMastery } from '../../common/records/study'
import { askConfirm, openOverlay } from '../window/overlays'
import type { PhotoStageItem } from '../photo/PhotoStage'

const CauseGraphWindow = lazy(async () => ({
  default: (await import('./causes/CauseGraphWindow')).CauseGraphWindow,
}))

/** `stem` is the question as it is shown, `photos` those of the pupil's answers. */
type Shown = { item: WrongItem; stem: string; photos: readonly PhotoStageItem[] }
type Opener<T> = ((shown: T) => void) | undefined

/** The causes of a mistake as a map, with room for the pupil's own summary. */
export const openCauseGraph = (shown: {
  item: WrongItem
  selfSummary: string
  onSummarySubmit: (text: string) => void
}): void => void openOverlay(CauseGraphWindow, shown, 'cause-graph')

/** Explains the question thoroughly. */
export const openWrongMaster: Opener<Shown & { onSaved: (id: string, mastery: WrongMastery) => void }> =
  undefined

/** Asks the pupil before an item counts as mastered. */
export async function openMasteryCheck({ onPass }: Shown & { onPass: () => void }): Promise<void> {
  const sure = await askConfirm({
    title: '这道题真的掌握了吗？',
    text: '试着不看答案，把思路从头到尾讲一遍。讲得清楚，就算掌握了。',
    okText: '讲得清楚',
    cancelText: '还要想想',
  })
  if (sure) onPass()
}
