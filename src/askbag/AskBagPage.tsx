/*
 * Shows the bag with its subject tabs and opens the tutor dock, the ledger and the dialog for new
 * questions. The items from useAskBag feed everything: they give the subjects, the chosen subject
 * splits them for the bag, and its open questions make up the record for the dock. Changes go to
 * the functions of the items module, and the view follows from the items that come back. Asking
 * about a question, from the bag or the ledger, passes through askAbout, which fills the drawer by
 * way of prefill.
 */
import { List, MessageCircleQuestion } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import type { AskBagItem, AskBagState } from '../../common/records/study'
import { clipped } from '../../common/text/cut'
import { SelectionBar, type SelectionTarget } from '../selection/SelectionBar'
import { onBar } from '../selection/useTextSelection'
import { Button } from '../ui/controls/Button'
import { Problem } from '../ui/controls/Note'
import { Tabs } from '../ui/controls/Tabs'
import { useTimed } from '../ui/controls/useTimed'
import { useEscape } from '../ui/layers/useEscape'
import { inWords } from '../rich/inWords'
import { goHome } from '../window/navigation'
import { showToast } from '../window/toast'
import { AskBagDock, type Prefill } from './AskBagDock'
import { AskBagItemDialog } from './AskBagItemDialog'
import { AskBagLedger } from './AskBagLedger'
import styles from './AskBagPage.module.css'
import { Bag } from './Bag'
import { bagSubjectCounts, isOfSubject, namedSubjects, splitBagItems, subjectLabel } from './contents'
import { addAskItem, removeAskItem, setAskState, updateAskItem, useAskBag } from './items'
import { bagRecord } from './record'

/**
 * Milliseconds for the two timed marks that setState sets when a question is mastered: its id as
 * fresh, and a bare true for the bump.
 */
const FRESH_MS = 760
const BUMP_MS = 320
/** The branch of a map is named at its end: 质量与密度 复习题：密度公式. */
const FOCUS_MAX = 60

/**
 * For changes without a dialog of their own to show a failure in. The promise resolves to the
 * reason, and an empty one stays silent.
 */
const tell = async (change: Promise<string>) => {
  const problem = await change
  if (problem) showToast(problem)
}

/** What the pupil threw in because he didn't understand it, and the tutor with whom he empties the bag. */
export function AskBagPage() {
  const { items, loaded, problem } = useAskBag()
  const subjects = useMemo(() => bagSubjectCounts(items), [items])
  // The tab as it was picked, which is kept even when its subject disappears. If '物理' was picked
  // and its last question is moved elsewhere, the subject below becomes '' and the tab for all is
  // shown.
  const [wanted, setWanted] = useState('')
  // The last question of a subject may have moved to another one.
  const subject = subjects.some((one) => one.subject === wanted) ? wanted : ''
  const content = useMemo(() => splitBagItems(items, subject), [items, subject])
  // Made from the open questions alone. Without a record the ask button is disabled and the dock
  // is hidden even while asking is true, so the dock returns by itself once there is a record
  // again.
  const record = useMemo(() => bagRecord(subject, content.open), [subject, content])

  const [asking, setAsking] = useState(false)
  const [prefill, setPrefill] = useState<Prefill>()
  const [list, setList] = useState(false)
  const [adding, setAdding] = useState(false)
  // Remembers the id and place of the pressed question. Its state is looked up in the items
  // instead, as it can change while the bar is open.
  const [pressed, setPressed] = useState<SelectionTarget & { id: string }>()
  const [fresh, setFresh] = useTimed<string>(FRESH_MS)
  const [bumped, setBumped] = useTimed<true>(BUMP_MS)
  useEscape(goHome, 'modal')
  // The bar's place is measured once, at the press, so scrolling would leave it beside the wrong
  // spot. Scroll events of inner elements don't bubble; listening in the capture phase is what
  // lets the window notice them. Events on the bar itself don't close it.
  useEffect(() => {
    if (!pressed) return
    const away = (event: Event) => {
      if (!onBar(event)) setPressed(undefined)
    }
    window.addEventListener('scroll', away, true)
    return () => window.removeEventListener('scroll', away, true)
  }, [pressed])

  const ask = (text: string, focus?: string) => {
    // The growing nonce makes a repeated question a new prefill: asking the same text twice gives
    // nonce 1, then 2.
    setPrefill((before) => ({ text, focus, nonce: (before?.nonce ?? 0) + 1 }))
    setAsking(true)
  }
  const askAbout = (item: AskBagItem) => {
    // The list shows the questions of every subject.
    const within = isOfSubject(item, subject) ? subject : ''
    // The record must contain the question that is asked about. With '物理' chosen and a question
    // from '数学' picked in the ledger, the view switches to all subjects; a question of the current
    // subject leaves the tab as it is.
    setWanted(within)
    const text = `帮我讲讲「${item.text.trim()}」，我有点没懂。`
    // The full question goes into the text; the focus is a short version in plain words.
    ask(text, clipped(inWords(item.text), FOCUS_MAX))
  }
  // The marks are set without waiting for the store, and just on the way to 'mastered'. Reopening
  // a question sets none.
  const setState = ({ id }: AskBagItem, state: AskBagState) => {
    if (state === 'mastered') {
      setFresh(id)
      setBumped(true)
    }
    void tell(setAskState(id, state))
  }
  // Coordinates are relative to the viewport: the middle of the top edge. A source at left 100
  // with width 80 gives x = 140.
  const press = ({ id, text }: AskBagItem, source: HTMLElement) => {
    const { left, top, width } = source.getBoundingClientRect()
    setPressed({ id, text, x: left + width / 2, y: top, source })
  }
  // Becomes undefined once the question is gone from the items, which also takes the target from
  // the selection bar.
  const chosen = pressed && items.find(({ id }) => id === pressed.id)
  const chosenOpen = chosen?.state === 'open'

  return (
    <div data-act="askbag-view" className={styles.room}>
      <div className={styles.page}>
        <header className={styles.head}>
          <Tabs
            label="学科"
            className={styles.subjects}
            value={subject}
            onValue={setWanted}
            tabs={[
              {
                value: '',
                label: '全部',
                count: loaded ? items.length : undefined,
                calm: true,
                title: '所有学科混在一个袋子里',
                'data-act': 'agb-subject-tab',
                'data-subject': '',
                'data-count': items.length,
              },
              ...subjects.map((one) => ({
                value: one.subject,
                label: subjectLabel(one.subject),
                count: one.count,
                calm: true,
                title: `${one.count} 条疑问`,
                'data-act': 'agb-subject-tab',
                'data-subject': subjectLabel(one.subject),
                'data-count': one.count,
              })),
            ]}
          />
          <div className={styles.buttons}>
            <Button look={record ? 'quiet' : 'main'} data-act="agb-add" onClick={() => setAdding(true)}>
              ＋ 登记
            </Button>
            <Button
              icon={<List />}
              data-act="agb-ledger-open"
              title={`查看全部${loaded ? ` ${items.length} 条` : ''}疑问记录（含袋子里没画出来的）`}
              onClick={() => setList(true)}
            >
              疑问台账
            </Button>
            <Button
              look="main"
              icon={<MessageCircleQuestion />}
              data-act="agb-ask-open"
              disabled={!record}
              title={record ? '就袋子里的这些疑问提问（资料就是这些疑问本身）' : '袋子里还没有未掌握的疑问'}
              onClick={() => setAsking(true)}
            >
              本页答疑
            </Button>
          </div>
        </header>
        {problem && (
          <Problem data-act="agb-err" className={styles.problem}>
            {problem}
          </Problem>
        )}
        <Bag
          content={content}
          loading={!loaded}
          fresh={fresh ?? undefined}
          bumped={bumped === true}
          onPress={press}
        />
      </div>
      {asking && record && (
        <AskBagDock record={record} prefill={prefill} onAsk={ask} onClose={() => setAsking(false)} />
      )}
      <SelectionBar
        target={(chosen && pressed) ?? null}
        onAsk={chosenOpen ? () => askAbout(chosen) : undefined}
        master={
          chosen && {
            label: chosenOpen ? '✓ 已掌握' : '↩ 还不会',
            title: chosenOpen ? '这条我会了 → 让它沉到袋底' : '这条其实还不会 → 让它浮回袋口',
            // The same button goes both ways, depending on the current state of the question.
            onClick: () => setState(chosen, chosenOpen ? 'mastered' : 'open'),
          }
        }
        remove={
          chosen && {
            title: '把这条从疑问袋里删掉（未掌握、已掌握都能删）',
            // The pressed state needs no reset here, since the lookup by id fails after the
            // removal.
            onClick: () => void tell(removeAskItem(chosen.id)),
          }
        }
        onClose={() => setPressed(undefined)}
      />
      {list && (
        <AskBagLedger
          items={items}
          loading={!loaded}
          problem={problem}
          onClose={() => setList(false)}
          onSetState={setState}
          onRemove={({ id }) => void tell(removeAskItem(id))}
          onAsk={(item) => {
            // The ledger makes way because the question continues in the dock on the page.
            setList(false)
            askAbout(item)
          }}
          onAdd={addAskItem}
          onUpdate={({ id }, text, to) => updateAskItem(id, text, to)}
        />
      )}
      {adding && (
        <AskBagItemDialog
          subjects={namedSubjects(subjects)}
          onClose={() => setAdding(false)}
          onSubmit={addAskItem}
        />
      )}
    </div>
  )
}
