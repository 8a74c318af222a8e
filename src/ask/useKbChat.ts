/** The questions about one page of an assignment and their answers. */
import type { Assignment } from '../../common/records/assignment'
import type { ChatMessage } from '../../common/records/conversation'
import type { WrongItem } from '../../common/records/study'
import type { PageMaterial } from './material'

/**
 * The shape that useKbChat returns. A chat without a page has undefined as its material, and no
 * failure is an undefined error, not an empty string.
 */
export interface KbChat {
  material: PageMaterial | undefined
  messages: ChatMessage[]
  running: boolean
  error: string | undefined
  canRetry: boolean
  continuingId: string | undefined
  /** How many messages each block of this assignment has. */
  discussions: Readonly<Record<string, number>>
  ask: (text: string, focus?: string, images?: string[], options?: { interrupt?: boolean }) => void
  stop: () => void
  retry: () => void
  continueGen: (message: ChatMessage) => void
}

type Options = {
  materialFor?: (question?: string) => PageMaterial | undefined
  emptyError?: string
}

/**
 * One shared function, so the four callbacks keep the same identity from render to render.
 */
const nothing = () => {}

/**
 * Reads none of its arguments and returns the same idle state. The messages array and the
 * discussions object are new on each call, so an effect that depends on them by identity runs
 * again after each render.
 */
export const useKbChat = (
  _assignment: Assignment | undefined,
  _block: string | undefined,
  _wrongItems: readonly WrongItem[] = [],
  _options: Options = {},
): KbChat => ({
  material: undefined,
  messages: [],
  running: false,
  error: undefined,
  canRetry: false,
  continuingId: undefined,
  discussions: {},
  ask: nothing,
  stop: nothing,
  retry: nothing,
  continueGen: nothing,
})
