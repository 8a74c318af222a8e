/** The questions about one page of an assignment and their answers. */
import { useCallback, useEffect, useMemo } from 'react'
import { createStore, useStore } from 'zustand'
import type { Assignment } from '../../common/records/assignment'
import type { WrongItem } from '../../common/records/study'
import { isSysMessage, type ChatMessage } from '../conversation/messages'
import { boardTabMaterial, type PageMaterial } from './material'
import {
  NO_CONVERSATION,
  type AskedPage,
  type AskOptions,
  type EarlierPlace,
  type PageConversation,
} from './PageSession'
import { holdSessions, pageSession, sessionsOf, useStoredCounts } from './pageSessions'

/** An assignment, or a record of another kind that is asked about in the same way. */
type AskedAbout = Pick<Assignment, 'id'> &
  Partial<Pick<Assignment, 'board' | 'subject' | 'title' | 'description' | 'content'>>

interface PageChat extends PageConversation {
  material: PageMaterial | undefined
  /** How many messages each block of this assignment has. */
  discussions: Readonly<Record<string, number>>
  ask: (text: string, focus?: string, images?: readonly string[], options?: AskOptions) => void
  stop: () => void
  retry: () => void
  continueGen: (message: ChatMessage) => void
}

interface PageChatOptions {
  /** Builds the material in place of the board's page; without a question it is for display. */
  materialFor?: (question?: string) => PageMaterial | undefined
  /** What to say when there is nothing to ask about. */
  emptyError?: string
  earlier?: EarlierPlace
}

const NO_ITEMS: readonly WrongItem[] = []
const NOBODY = createStore(() => NO_CONVERSATION)

export function usePageChat(
  assignment: AskedAbout | undefined,
  block: string | undefined,
  wrongItems: readonly WrongItem[] = NO_ITEMS,
  { materialFor, emptyError = '这一页还没有内容，先让它生成出来再问', earlier }: PageChatOptions = {},
): PageChat {
  const id = assignment?.id
  const session = useMemo(
    () => (id && block ? pageSession(id, block, earlier) : undefined),
    [id, block, earlier],
  )
  useEffect(() => (id ? holdSessions(id) : undefined), [id])
  useEffect(() => void session?.load(), [session])
  const conversation = useStore(session?.state ?? NOBODY)

  const materialOf = useCallback(
    (question?: string) => {
      if (materialFor) return materialFor(question)
      if (!assignment || !block) return undefined
      return boardTabMaterial(block, assignment.board, { assignment, wrongItems, question })
    },
    [materialFor, assignment, block, wrongItems],
  )
  // For display; a streamed reply redraws often and changes nothing of it.
  const material = useMemo(() => materialOf(), [materialOf])

  const page = (): AskedPage => ({
    material: materialOf,
    subject: assignment?.subject,
    title: assignment?.title,
    emptyError,
  })

  const stored = useStoredCounts((counts) => (id ? counts[id] : undefined))
  const discussions = { ...stored }
  for (const one of id ? sessionsOf(id) : []) {
    const count = one.state.getState().messages.filter((message) => !isSysMessage(message.id)).length
    if (count) discussions[one.block] = count
  }

  return {
    ...conversation,
    material,
    discussions,
    ask: (text, focus, images, options) =>
      session?.ask({ text, focus, images, spoken: options?.spoken }, page(), options),
    stop: () => session?.stop(),
    retry: () => session?.retry(page()),
    continueGen: (message) => session?.continueReply(message, page()),
  }
}

/** The conversation as the drawer takes it. */
export const talkOf = ({ ask, stop, retry, continueGen, discussions: _, ...talk }: PageChat) => ({
  ...talk,
  onAsk: ask,
  onStop: stop,
  onRetry: retry,
  onContinue: continueGen,
})
