/*
 * Keeps the chat about an assignment and shows it in a docked panel. Questions arrive through
 * `input` and are sent by an effect, whether the panel is open or not; prefill and picture are
 * handed on to the visible conversation. For each question `materialFor` gathers the text to go
 * with it: the assignment's own and that of the open tab. On the companion tab, the companion's
 * talk can take the place of the shared chat.
 */
import { BUTTONS } from '../../common/names'
import { useCallback, useEffect, useEffectEvent, type RefObject } from 'react'
import type { Assignment } from '../../common/records/assignment'
import { DockPanel } from '../ui/floating/DockPanel'
import { boardDraftKey } from '../ask/drafts'
import { assignmentTextMaterial } from '../ask/material'
import { PageQaDrawer, type PageQaDrawerProps } from '../ask/PageQaDrawer'
import { talkOf, usePageChat } from '../ask/usePageChat'
import { noAskableContentText } from '../assignment/display'
import { useTypeFeatures } from '../assignment/features'
import { useCompanionTalk } from '../companion/talk'
import { useBoardHost, type TabKey } from '../pane/boardHost'
import { useWrongItems } from '../wrongbook/items'
import { openPage } from './openPage'

/** What the board hands to its drawer; a new `nonce` makes it news. */
export type DrawerInput = {
  /** Asked at once. */
  question?: { text: string; focus: string; nonce: number }
  prefill?: PageQaDrawerProps['prefill']
  picture?: PageQaDrawerProps['injectedImage']
}

type BoardDrawerProps = {
  assignment: Assignment
  tab: TabKey
  open: boolean
  input: DrawerInput
  bodyRef: RefObject<HTMLDivElement | null>
  onClose: () => void
}

/** The one conversation about an assignment that all tabs share. While it is closed, answers still come in. */
export function BoardDrawer({ assignment, tab, open, input, bodyRef, onClose }: BoardDrawerProps) {
  const { act, kept } = useBoardHost()
  const features = useTypeFeatures()
  const { id, type } = assignment
  const noContent = noAskableContentText(type)
  const talk = useCompanionTalk(assignment)
  const wrongItems = useWrongItems(assignment)
  // Runs when a question is asked, so it reads the choices in `kept` as they are then, not as they
  // were at the last render.
  const materialFor = useCallback(
    (question?: string) => {
      // Asks `has` rather than testing the value, so a stored null or false still counts as a
      // choice.
      const chosen = <T,>(name: string, first: T) => (kept.has(name) ? (kept.get(name) as T) : first)
      const open = openPage(tab, { assignment, features, wrongItems, chosen }, question)
      // The mistakes need not come twice.
      const others = tab === 'weak' && !open.truncated ? [] : wrongItems
      // Built with the question, and without the wrong items where the open page already holds
      // them in full. If there is no material, that empty result is returned without the open
      // page.
      const material = assignmentTextMaterial(assignment, question, others)
      return material && { ...material, open }
    },
    [assignment, wrongItems, features, tab, kept],
  )
  const chat = usePageChat(assignment, 'companion', undefined, {
    materialFor,
    emptyError: noContent,
  })
  const { question } = input
  // The nonce alone triggers sending. Nonces start at 1, so the truth test below passes for each
  // question.
  const asked = question?.nonce
  // An effect event sees the latest `chat` and `question` without being a dependency; otherwise
  // each change of the chat could send the question again.
  const ask = useEffectEvent(
    () => question && chat.ask(question.text, question.focus, undefined, { waits: true }),
  )
  useEffect(() => {
    if (asked) ask()
  }, [asked])
  // Must stay below all hooks: the component then remains mounted and the chat goes on while
  // nothing is drawn.
  if (!open) return null
  // While the companion keeps silent, nothing could answer what is put into the box.
  const coach = tab === 'companion' && talk && { ...talk, prefill: talk.material && input.prefill }
  // Spread after the retry, continue and voice props of `PageQaDrawer`, so a field of the same
  // name in here replaces them.
  const conversation = coach || {
    ...talkOf(chat),
    prefill: input.prefill,
    emptyHint: noContent,
  }
  return (
    <DockPanel act={`${act}-ask`} title={BUTTONS.ask} bodyRef={bodyRef} onClose={onClose}>
      <PageQaDrawer
        onRetry={chat.retry}
        onContinue={chat.continueGen}
        voiceKey={boardDraftKey(id)}
        {...conversation}
        block="companion"
        headingTitle={BUTTONS.ask}
        hideHeader
        injectedImage={input.picture}
        onClose={onClose}
      />
    </DockPanel>
  )
}
