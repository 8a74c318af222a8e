/*
 * Ties the three pages of a `MasterStudy` to tabs, reading aloud, a drawer for questions and the
 * original question at the side. The study holds the text and the requests, and its store redraws
 * the window with each change; the window itself holds what is looked at, such as the open page,
 * the checked exercises and the drawer. Changing the tab or writing a page anew first silences the
 * speaker, because what it reads belongs to the text that is about to go.
 */
import { useEffect, useId, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { clipped } from '../../../common/text/cut'
import { inWords } from '../../rich/inWords'
import { SelectionBar, useTextSelection } from '../../selection/SelectionBar'
import { ModalDialog } from '../../ui/chrome/ModalDialog'
import { useModalWindowMode } from '../../ui/chrome/windowMode'
import { SplitPane } from '../../ui/controls/SplitPane'
import { TabPanel } from '../../ui/controls/TabPanel'
import { Tabs } from '../../ui/controls/Tabs'
import { askTakeover } from '../../voice/hold'
import { useSpeaker } from '../../voice/hooks'
import type { Shown } from '../openWrongItem'
import { WrongItemName, WrongQuestion } from '../WrongQuestion'
import { parseDrillGroups, spokenDrill } from './drill'
import { DrillList, NOTHING_CHECKED } from './DrillList'
import { MasterDrawer } from './MasterDrawer'
import { MasterPageTools } from './MasterPageTools'
import { MasterText } from './MasterText'
import { studyOf } from './MasterStudy'
import { splitParagraphs } from './paragraphs'
import { LEARN_MODES, type MasterPage } from './prompts'
import styles from './WrongMasterWindow.module.css'

const TITLE = '学透这道题'
const FOCUS_CHARS = 12
const TABS = LEARN_MODES.map((mode) => ({ ...mode, 'data-act': `wm-tab-${mode.value}` }))

/**
 * `null` in the state means that the drawer is closed, an object without `prefill` that it is open
 * with nothing selected.
 */
type Asking = { prefill?: { text: string; focus: string; nonce: number } }

/** Explains one question: its solution, what has to be known for it, and exercises like it. */
export function WrongMasterWindow({ item, stem, whole, photos, onClose }: Shown & { onClose: () => void }) {
  // State keeps the first result, so later renders don't look the study up again. A window opened
  // anew while a page is still being written gets the same study back, with the text so far.
  const [study] = useState(() => studyOf(item, stem, whole))
  const pages = useStore(study.state)
  const [page, setPage] = useState<MasterPage>('solve')
  const [checked, setChecked] = useState(NOTHING_CHECKED)
  const [asking, setAsking] = useState<Asking | null>(null)
  const [side, setSide] = useState({ open: true, width: 34 })
  const window = useModalWindowMode('full')
  const { speaker, speakingId } = useSpeaker(`kb:wrongmaster:${item.id}::read`)
  const body = useRef<HTMLDivElement>(null)
  const { target, clear } = useTextSelection(body)
  const tabs = useId()
  // `show` visits a page when its tab is chosen; the first page has no such click, so it is
  // visited here. A page that was already tried is not written again.
  useEffect(() => study.visit('solve'), [study])

  const { text, running } = pages[page]
  // Begins the id of each reading on this page. The paragraph index follows it: `wm-solve-2` is
  // read back below as 2, and an id with another page's name marks nothing here.
  const reading = `wm-${page}-`
  // The selection lies in the body of the old page, so it is cleared before that body is replaced.
  const show = (next: MasterPage) => {
    speaker.stop()
    clear()
    setPage(next)
    study.visit(next)
  }
  const write = () => {
    speaker.stop()
    // Other exercises come in the same places.
    if (page === 'drill') setChecked(NOTHING_CHECKED)
    void study.write(page)
  }
  const read = (from: number) => {
    // Exercises are read as a whole, whatever `from` is. On the other pages `from` counts
    // paragraphs from 0: with four of them, 2 reads the third and the fourth.
    const words =
      page === 'drill' ? spokenDrill(parseDrillGroups(text)) : splitParagraphs(text).slice(from).join('\n\n')
    void speaker.toggle(words, `${reading}${from}`, askTakeover)
  }
  const ask = (selected?: string) => {
    // Counts up while selections follow each other in an open drawer, so asking twice about the
    // same words gives 1 and then 2. Closing the drawer, or asking without a selection, makes it
    // begin at 1 again.
    const nonce = (asking?.prefill?.nonce ?? 0) + 1
    // Just the short `focus` is clipped; `text` keeps the whole selection.
    const focus = clipped(inWords(selected ?? ''), FOCUS_CHARS)
    setAsking(selected ? { prefill: { text: selected, focus, nonce } } : {})
    // Three columns leave none of them enough room.
    setSide((now) => ({ ...now, open: false }))
    clear()
  }
  // Undoes what `ask` did: the drawer goes and the original question opens again, at the width it
  // had.
  const endAsking = () => {
    setAsking(null)
    setSide((now) => ({ ...now, open: true }))
    clear()
  }

  return (
    <ModalDialog
      title={TITLE}
      window={window}
      mask={{ 'data-act': 'wm-mask' }}
      pill={{ title: [TITLE, item.question].filter(Boolean).join(' · '), restoreAct: 'wm-restore' }}
      width="xl"
      className={styles.window}
      bodyClass={styles.body}
      more={<WrongItemName {...item} />}
      onClose={onClose}
    >
      <SplitPane
        className={styles.split}
        side={<WrongQuestion item={item} stem={stem} photos={photos} act="wm-stage" />}
        value={side.width}
        onValue={(width) => setSide((now) => ({ ...now, width }))}
        open={side.open}
        onOpen={(open) => setSide((now) => ({ ...now, open }))}
        expand={{ title: '看原题与作答' }}
      >
        <Tabs id={tabs} label={TITLE} tabs={TABS} value={page} onValue={show} className={styles.tabs} />
        <MasterPageTools
          page={page}
          state={pages[page]}
          reading={!!speakingId?.startsWith(reading)}
          onStop={() => study.stop(page)}
          onWrite={write}
          onRead={() => read(0)}
          onSilence={() => speaker.stop()}
          onAsk={() => ask()}
        />
        <TabPanel key={page} tabs={tabs} value={page} ref={body} data-act="wm-body" className={styles.page}>
          {page === 'drill' ? (
            <DrillList state={pages.drill} checked={checked} onChecked={setChecked} onWrite={write} />
          ) : (
            <MasterText
              state={pages[page]}
              readFrom={
                speakingId?.startsWith(reading) ? Number(speakingId.slice(reading.length)) : undefined
              }
              onRead={read}
            />
          )}
        </TabPanel>
      </SplitPane>
      {asking && <MasterDrawer study={study} page={page} prefill={asking.prefill} onClose={endAsking} />}
      <SelectionBar
        target={running ? null : target}
        bag={{ subject: item.subject, source: TITLE, assignmentId: item.assignmentId }}
        onAsk={ask}
        onClose={clear}
      />
    </ModalDialog>
  )
}
