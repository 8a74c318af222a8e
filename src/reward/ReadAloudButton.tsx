/*
 * Draws the small button that starts reading aloud for one tab, with that tab's star as its icon;
 * a click hands the tab to the slot's onStart.
 */
import { Button } from '../ui/controls/Button'
import type { ReadAloudSlot } from './readAloudSlot'
import { StarIcon } from './StarBadge'

export const ReadAloudButton = ({ slot, inViewer }: { slot: ReadAloudSlot; inViewer?: boolean }) => (
  <Button
    size="s"
    data-act={`read-aloud-${slot.tab}`}
    data-host={slot.hostAct}
    data-viewer={inViewer ? '1' : undefined}
    title="出声朗读更容易集中注意力"
    icon={<StarIcon lit={slot.starOn} rule={slot.tab} act={`read-aloud-${slot.tab}-star`} tip={false} />}
    onClick={() => slot.onStart(slot.tab)}
  >
    开口朗读
  </Button>
)
