/*
 * Shows one part of an assignment's knowledge at a time: the map, the list or the exercises.
 * `KnowledgePane` settles which part is on screen and then whether its text, a waiting message or
 * an offer to generate appears. The generate buttons lead to `generate`, which files its requests
 * under the pane `map` whichever part is open. `Readable` draws the map or the list, and while it
 * is in view it fills the shared read-aloud slot, through which a reading is started.
 */
import { UNKNOWN_SUBJECT } from '../../../common/assignment/subjects'
import { BUTTONS, tabName } from '../../../common/names'
import { useEffect, useMemo, useState } from 'react'
import type { Assignment } from '../../../common/records/assignment'
import { noteOperation } from '../../window/operationLog'
import { showToast } from '../../window/toast'
import { KNOWLEDGE_VARIANTS, useTypeFeatures } from '../../assignment/features'
import { withPreviewTitle } from '../../assignment/previewTitle'
import { useWorkOn, type Product } from '../../assignment/products'
import { analyzeAndReload, regeneratePane } from '../../assignment/requests'
import { assignmentExportBase } from '../../images/fileNames'
import { readAloudPassed, type ReadAloudPane } from '../../assignment/readAloud'
import { ReadAloudButton } from '../../reward/ReadAloudButton'
import { ReadAloudFloat } from '../../reward/ReadAloudFloat'
import { outlineText } from '../../review/summary'
import { setReadAloudSlot, type ReadAloudSlot } from '../../reward/readAloudSlot'
import { HtmlPageCard } from '../../rich/page/HtmlPageCard'
import { setFindTerm, useFindRoom, usePageFind } from '../../rich/page/PageFindBox'
import { Busy } from '../../ui/controls/Spinner'
import { Empty } from '../../ui/controls/Empty'
import { Note } from '../../ui/controls/Note'
import { Segmented } from '../../ui/controls/Segmented'
import { useHere, useOnLeaving } from '../../ui/layers/here'
import { openFullscreenViewer, pageViewer } from '../../viewer/open'
import { useBoardHost, useKept } from '../../pane/boardHost'
import { commitReadAloud } from '../commitReadAloud'
import { GenerateButton } from '../GenerateButton'
import { PaneHead } from '../PaneHead'
import { MindMapView } from '../../rich/cards'
import { PaneWork } from '../PaneWork'
import { useNoteArrival } from '../useNoteArrival'
import { request } from '../requested'
import { firstKnowledge, isKnowledgeOutdated, knowledgeParts, shownKnowledge } from '../shown'
import { PracticeTabs } from './PracticeTabs'
import { Unfinished } from './Unfinished'
import styles from './KnowledgePane.module.css'

/**
 * The order counts: `generate` takes the entries apart by position as brief, list and practice, so
 * reordering `KNOWLEDGE_VARIANTS` would switch the wrong flags.
 */
const GENERATED = KNOWLEDGE_VARIANTS.map(({ item, label, id }) => ({ key: item, label, feature: id }))

/**
 * The work that this pane reports on. While the first reading of the photos runs, `content` is
 * added to it below.
 */
const MADE: readonly Product[] = ['map', 'preview', 'practice']

const enlargeList = pageViewer('知识清单')

/**
 * Without any text there is nothing to write from, so a click starts the reading of the photos
 * instead. The picked `keys` are dropped then, which is why the toast asks the pupil to click
 * again afterwards. Content of blanks counts as none.
 */
async function generate(assignment: Assignment, keys: string[]) {
  if (!assignment.content?.trim()) {
    showToast(`还没有题目内容，先从照片里识别；识别好后再点「${BUTTONS.generate}」`)
    await request(assignment.id, 'map', () => analyzeAndReload(assignment, { force: true }))
    return
  }
  // Each flag tells whether the entry at its place was picked: with just the key of the second
  // entry in `keys` this gives false, true, false.
  const [brief, list, practice] = GENERATED.map(({ key }) => keys.includes(key))
  await request(assignment.id, 'map', () =>
    regeneratePane(assignment, 'map', { brief, list, practice, detailed: false, fast: false, deep: false }),
  )
}

/** What the pupil needs to know for the homework, as a map, as a list and as exercises. */
export function KnowledgePane({ assignment }: { assignment: Assignment }) {
  const { board, type } = assignment
  const features = useTypeFeatures()
  const parts = useMemo(() => knowledgeParts(features, type), [features, type])
  const [picked, setPicked] = useKept<string>('knowledge', () => firstKnowledge(assignment))
  // The kept pick is matched with the parts that this type of homework has. All that follows goes
  // by `part`, not by `picked`.
  const part = shownKnowledge(parts, picked)
  const label = parts.find(({ key }) => key === part)?.label ?? ''
  useNoteArrival(assignment, label, !!outlineText(assignment, part))
  const practises = part === 'practice'
  // Stays true once the exercises were opened. From then on `PracticeTabs` remains mounted and is
  // merely hidden, so its state survives a look at the map or the list.
  const [practised, setPractised] = useState(practises)
  // Set while rendering, so React renders again at once with the exercises mounted. The check of
  // `practised` keeps this from repeating without end.
  if (practises && !practised) setPractised(true)

  // Called without `main` for the bar at the top, and with an `act` for the large button inside an
  // empty pane or the exercises.
  const button = (main?: { act: string }) => (
    <GenerateButton
      assignment={assignment}
      pane="map"
      items={GENERATED}
      main={main}
      onPick={(keys) => void generate(assignment, keys)}
    />
  )
  // Undefined for the exercises, which draw themselves, so the notes and the reader below concern
  // the other two parts.
  const text = part === 'map' ? board?.knowledgeMap : part === 'preview' ? board?.previewBrief : undefined
  const works = useWorkOn(assignment, part as Product)
  // True only for a first reading. When content that already has text is read again, the pane
  // still offers to generate.
  const reads = useWorkOn(assignment, 'content') && !assignment.content?.trim()
  const first = (
    <Empty
      data-act={`gen-${part}`}
      title="先把题目读出来"
      text={`照片里的题目读好以后，就可以点「${BUTTONS.generate}」。`}
    />
  )
  // The effect below watches whether there is a text, not the text itself, so a search term
  // survives while the text grows.
  const readable = !!text
  // What was searched in one text means nothing in the next.
  const room = useFindRoom()
  useEffect(() => setFindTerm(room, ''), [part, readable, room])
  return (
    <>
      <PaneHead tab="map">
        {parts.length > 0 && (
          <Segmented
            size="s"
            label="知识大纲"
            data-act="knowledge-tabs"
            choices={parts.map(({ key, label }) => ({ value: key, label, 'data-act': `kb-tab-${key}` }))}
            value={part}
            onValue={(key) => {
              setPicked(key)
              const detail = parts.find((one) => one.key === key)?.label
              noteOperation({ action: 'nav.tab', detail, assignment })
            }}
          />
        )}
        {button()}
      </PaneHead>
      <PaneWork assignment={assignment} makes={reads ? [...MADE, 'content'] : MADE} offered />
      {!practises && text && !works && isKnowledgeOutdated(assignment) && (
        <Note data-act="map-stale">
          {`作业内容后来改过了，这里还是按之前的内容写的。点「${BUTTONS.generate}」可以重新写。`}
        </Note>
      )}
      {!practises && text && !works && (
        <Unfinished board={board} block={part === 'map' ? 'knowledgeMap' : 'previewBrief'} name={label} />
      )}
      {practises ? null : text ? (
        <Readable key={part} assignment={assignment} pane={part as ReadAloudPane} text={text} />
      ) : works ? (
        <Empty
          data-act={`gen-${part}`}
          title={works === 'running' ? '正在生成' : '等着生成'}
          text="老师会整理这份作业的知识点，做好一样就会出现一样。"
        />
      ) : reads ? (
        first
      ) : (
        <Empty
          data-act={`gen-${part}`}
          title="内容还没生成"
          text={
            assignment.images.before.length > 0
              ? `点本页工具条的「${BUTTONS.generate}」，根据需要选择生成的内容。`
              : `作业里只写了做哪一页？先到「${tabName('content', type)}」页把题目拍下来。已经写了题目，就点「${BUTTONS.generate}」。`
          }
        >
          {button({ act: `gen-${part}` })}
        </Empty>
      )}
      {/* Who looks something up in the map finds the exercises as far as they were done. */}
      {practised && (
        <div hidden={!practises}>
          <PracticeTabs
            assignment={assignment}
            shown={practises}
            generate={button({ act: 'gen-practice' })}
            first={reads && first}
          />
        </div>
      )}
    </>
  )
}

/** The map or the list, which earn a star when they are read aloud. */
function Readable({ assignment, pane, text }: { assignment: Assignment; pane: ReadAloudPane; text: string }) {
  const { id, subject, title, date, readAloud } = assignment
  const host = useBoardHost()
  const here = useHere()
  // The parent gives this component the part as its key, so changing between map and list mounts
  // it anew and a reading that was open doesn't carry over.
  const [reading, setReading] = useState(false)
  useOnLeaving(() => setReading(false))
  const starOn = readAloudPassed(assignment, pane)
  // Memoised because the effect below depends on its identity: a new object on each render would
  // clear and fill the slot each time.
  const slot = useMemo<ReadAloudSlot>(
    () => ({ tab: pane, starOn, hostAct: host.act, onStart: () => setReading(true) }),
    [pane, starOn, host.act],
  )
  // The slot is shared, so it is filled only while this pane is in view. The cleanup empties it on
  // leaving, and also just before a changed slot, say with a new `starOn`, is put in.
  useEffect(() => {
    if (!here) return
    setReadAloudSlot(slot)
    return () => setReadAloudSlot(null)
  }, [here, slot])

  // The map is passed on as it is, while the list gets a title and a line of facts. Subject 数学 and
  // date 2026-03-05 give 「数学 · 2026-03-05 · 知识清单」; an unknown subject or an empty date is left out
  // of the line.
  const code = useMemo(() => {
    if (pane === 'map') return text
    const facts = [subject, date].filter((fact) => fact && fact !== UNKNOWN_SUBJECT)
    return withPreviewTitle(
      text,
      title ? `${title} · 知识清单` : '知识清单',
      [...facts, '知识清单'].join(' · '),
    )
  }, [pane, text, subject, title, date])
  // The search works on `code`, including the added title, whereas reading aloud is given the bare
  // `text`.
  const find = usePageFind(code, '搜索')
  const fileBase = assignmentExportBase(assignment)
  const lead = <ReadAloudButton slot={slot} />
  return (
    <>
      {pane === 'map' ? (
        <div className={styles.map}>
          <MindMapView
            {...find}
            code={code}
            fill
            again={`可以点本页的「${BUTTONS.generate}」再跑一次`}
            meanwhile={<Busy>导图加载中…</Busy>}
            fileBase={fileBase}
            onFullscreen={openFullscreenViewer}
            toolsLead={lead}
            bag={{ subject, source: '知识大纲', assignmentId: id }}
            onAskNode={host.askPoint}
          />
        </div>
      ) : (
        <HtmlPageCard
          {...find}
          code={code}
          grow
          fileBase={fileBase}
          onFullscreen={enlargeList}
          onSelText={host.onSelText}
          toolsLead={lead}
        />
      )}
      {reading && here && (
        <ReadAloudFloat
          act={`${host.act}-ra-${pane}`}
          assignmentId={id}
          pane={pane}
          sourceText={text}
          initialText={readAloud?.[`${pane}Text`] ?? ''}
          initialChars={readAloud?.[pane] ?? 0}
          onCommit={(_, chars, passed, read) => void commitReadAloud(id, { pane, chars, passed, text: read })}
          onClose={() => setReading(false)}
        />
      )}
    </>
  )
}
