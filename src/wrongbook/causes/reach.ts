import type { Reach } from '../../ui/chrome/dialogDrag'

const CAUSE_KEEP_X = 96
const CAUSE_KEEP_Y = 38

/** How far the window can be dragged. */
export const CAUSE_REACH: Reach = { left: () => 0, top: 0, right: CAUSE_KEEP_X, bottom: CAUSE_KEEP_Y }
