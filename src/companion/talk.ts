/** The conversation of a running companion session, which takes the place of the page questions on its tab. */
import type { PageQaDrawerProps } from '../ask/PageQaDrawer'

/** What the board's drawer shows instead while the companion runs for this assignment; nothing otherwise. */
export const useCompanionTalk = (_assignmentId: string): Omit<PageQaDrawerProps, 'block'> | undefined =>
  undefined
