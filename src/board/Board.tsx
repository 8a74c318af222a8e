/*
 * Lays out one assignment as a header, tabs, the pane of the chosen tab and a question drawer. The
 * parent owns the tab and whether the drawer is open; the board owns what goes into the drawer and
 * which text is selected. Panes reach it through the `host` object in the context: they change
 * tabs or ask something, which puts a numbered input into state and opens the drawer. Two
 * selection bars, one for the pane and one for the drawer, lead to the same `askPoint`.
 */
import { useEffect, useId, useMemo, useRef, useState } from 'react'
import type { Assignment } from '../../common/records/assignment'
import { SelectionBar, useTextSelection, type SelectionTarget } from '../selection/SelectionBar'
import { assignmentHeading } from '../assignment/display'
import { ASSIGNMENT_TABS, boardTabsFor, DEFAULT_BOARD_TAB, useTypeFeatures } from '../assignment/features'
import { explainSelectionPrompt } from '../assignment/tutorQuestions'
import { registerImageInjector } from '../images/injection'
import { setFindTerm, useFindRoom } from '../rich/page/PageFindBox'
import { TabPanel } from '../ui/controls/TabPanel'
import { useHere } from '../ui/layers/here'
import { BoardDrawer, type DrawerInput } from './BoardDrawer'
import { BoardHostContext, type AskSeed, type BoardHost, type TabKey } from '../pane/boardHost'
import { noteTab } from '../pane/noteTab'
import { BoardHeader } from './BoardHeader'
import { BoardTabs } from './BoardTabs'
import { nextStep } from './course'
import { TutorRoom } from './Tutor'
import { openBoardToAsk } from './openBoard'
import { PANES } from './panes'
import { useDrafts } from './panes/contentDrafts'
import styles from './Board.module.css'

const plainLabel = (key: string) => ASSIGNMENT_TABS.find((tab) => tab.key === key)?.label

type BoardProps = {
  assignment: Assignment
  act: BoardHost['act']
  tab: TabKey
  onTab: (tab: TabKey) => void
  /** Asked as soon as the board is there. */
  seed?: AskSeed
  drawerOpen: boolean
  onDrawer: (open: boolean) => void
  onClose?: () => void
}

/** One assignment from its photos to understanding. Another assignment gets a new board. */
export function Board(props: BoardProps) {
  const { assignment, act, tab: wanted, onTab, seed, drawerOpen, onDrawer, onClose } = props
  const { id, subject, type, title } = assignment
  const features = useTypeFeatures()
  const tabs = useMemo(() => boardTabsFor(type, features), [type, features])
  const visible = tabs.some(({ key }) => key === wanted)
  // A wanted tab that this type doesn't offer gives way to the first one offered, so that
  // `PANES[tab]` is looked up with a tab on show.
  const tab = visible ? wanted : (tabs[0]?.key ?? DEFAULT_BOARD_TAB)
  const panel = useId()
  const body = useRef<HTMLDivElement>(null)
  const drawerBody = useRef<HTMLDivElement>(null)

  // Read at the first render only. A seed marked `unsent` merely fills the box; any other is asked
  // at once by the drawer.
  const [input, setInput] = useState<DrawerInput>(() =>
    seed ? { [seed.unsent ? 'prefill' : 'question']: { ...seed, nonce: 1 } } : {},
  )
  // A selection that a pane reports itself through `onSelText`; the one found in the board's body
  // takes precedence over it.
  const [framed, setFramed] = useState<SelectionTarget | null>(null)
  const selected = useTextSelection(body)
  const { clear: clearSelected } = selected
  const room = useFindRoom()
  const drawerSelected = useTextSelection(drawerBody)

  // Tells the parent which tab took the place of the wanted one, or its state and the screen would
  // differ.
  useEffect(() => {
    if (!visible) onTab(tab)
  }, [visible, tab, onTab])
  // The body element outlives a change of tab, so its scroll position and the search term would
  // otherwise carry over.
  useEffect(() => {
    body.current?.scrollTo?.(0, 0)
    setFindTerm(room, '')
  }, [tab, room])

  // The selector gives a boolean, so it tells only whether a draft exists, not what is in it.
  const writing = useDrafts((drafts) => tab === 'content' && drafts[id] !== undefined)
  const step = nextStep(tab, tabs, assignment)
  // What he writes is to be saved first.
  const next = step && { ...step, ready: step.ready && !writing }
  // False without a next step as well as with one that isn't ready.
  const leadsOn = next?.ready ?? false
  const here = useHere()
  // A ref, because a pane may hold on to an older `host` and call `askPoint` much later; it must
  // then learn where the pupil is now. Cleanup sets it to false, which covers an unmounted board
  // too.
  const there = useRef(false)
  useEffect(() => {
    there.current = here
    return () => {
      there.current = false
    }
  }, [here])

  // One map for the life of the board, so what panes put there survives a change of tab. Writing
  // to it renders nothing anew.
  const [kept] = useState(() => new Map<string, unknown>())
  const heading = assignmentHeading(assignment)
  const host = useMemo<BoardHost>(() => {
    // Merges over the present input, so a new picture leaves an earlier prefill in place.
    const openWith = (more: (now: DrawerInput) => DrawerInput) => {
      setInput((now) => ({ ...now, ...more(now) }))
      onDrawer(true)
    }
    return {
      act,
      leadsOn,
      go: (key) => {
        // The selection belongs to the pane that is about to go.
        clearSelected()
        setFramed(null)
        onTab(key)
        noteTab({ id, title, subject }, key)
      },
      openAsk: () => onDrawer(true),
      askPoint: (focus) => {
        const text = explainSelectionPrompt(subject, heading, focus)
        // A recitation goes on when the pupil has turned to another room or to other homework.
        if (!there.current) return void openBoardToAsk(id, 'companion', text, focus)
        // Raising the nonce makes the same words count as news when asked again: after nonce 1
        // comes 2.
        openWith(({ prefill }) => ({ prefill: { text, focus, nonce: (prefill?.nonce ?? 0) + 1 } }))
      },
      // Unlike `askPoint`, this goes in as a question, which the drawer sends without waiting for
      // the pupil.
      askNow: (text, focus) =>
        openWith(({ question }) => ({ question: { text, focus, nonce: (question?.nonce ?? 0) + 1 } })),
      askPicture: (dataUrl) =>
        openWith(({ picture }) => ({ picture: { dataUrl, nonce: (picture?.nonce ?? 0) + 1 } })),
      onSelText: setFramed,
      kept,
    }
  }, [act, leadsOn, id, title, subject, heading, onTab, onDrawer, kept, clearSelected])

  // Pictures from outside come to this board only while it is the place in use.
  useEffect(() => (here ? registerImageInjector(host.askPicture) : undefined), [here, host])
  useEffect(() => {
    if (!framed) return
    const drop = () => setFramed(null)
    const listeners = new AbortController()
    // Scroll events of inner elements don't bubble, so only capture lets the window hear them. The
    // reported target would no longer match its text after scrolling.
    window.addEventListener('scroll', drop, { capture: true, signal: listeners.signal })
    window.addEventListener('blur', drop, { signal: listeners.signal })
    return () => listeners.abort()
  }, [framed])

  const clear = () => {
    clearSelected()
    setFramed(null)
  }
  const bag = { subject, source: plainLabel(tab) ?? '作业看板', assignmentId: id }
  const Pane = PANES[tab]
  return (
    <BoardHostContext value={host}>
      <div className={styles.host}>
        <div className={styles.board}>
          <BoardHeader assignment={assignment} next={next} onClose={onClose} />
          <BoardTabs id={panel} assignment={assignment} tabs={tabs} value={tab} onValue={host.go} />
          <TutorRoom assignment={assignment}>
            <TabPanel tabs={panel} value={tab} ref={body} className={styles.body}>
              <Pane assignment={assignment} />
            </TabPanel>
          </TutorRoom>
        </div>
        <BoardDrawer
          assignment={assignment}
          tab={tab}
          open={drawerOpen}
          input={input}
          bodyRef={drawerBody}
          onClose={() => onDrawer(false)}
        />
      </div>
      <SelectionBar
        target={ownSelection() ? null : (selected.target ?? framed)}
        bag={bag}
        onAsk={(text) => {
          host.askPoint(text)
          clear()
        }}
        onClose={clear}
      />
      <SelectionBar
        target={drawerOpen ? drawerSelected.target : null}
        bag={bag}
        onAsk={(text) => {
          // Text chosen in an answer becomes a new draft in the same drawer.
          host.askPoint(text)
          drawerSelected.clear()
        }}
        onClose={drawerSelected.clear}
      />
    </BoardHostContext>
  )
}

/** Whether the selection lies where selecting means something else, as in the recitation stage. */
const ownSelection = () => !!getSelection()?.anchorNode?.parentElement?.closest('[data-own-selection]')
