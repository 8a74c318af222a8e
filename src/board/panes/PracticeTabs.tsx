/*
 * Lays out an assignment's practice material as tabs, one of them visible at a time. The sections
 * come from the board by way of knowledgePracticeSet; as long as it yields none, a single message
 * stands in for the whole pane, chosen by whether work is under way. Once there are sections, each
 * tab has its own block that is merely hidden when not chosen, and Workbench turns the section's
 * text into a page inside it. A blank section has its choice disabled and shows a message in place
 * of a page.
 */
import { BUTTONS, settingsPlace } from '../../../common/names'
import { useMemo, useState, type ReactNode } from 'react'
import type { Assignment } from '../../../common/records/assignment'
import { KNOWLEDGE_VARIANTS } from '../../assignment/features'
import { useWorkOn } from '../../assignment/products'
import { assignmentExportBase } from '../../images/fileNames'
import { HtmlPageCard } from '../../rich/page/HtmlPageCard'
import { usePageFind } from '../../rich/page/PageFindBox'
import { buildPracticePage } from '../../rich/practice/document'
import { Empty } from '../../ui/controls/Empty'
import { Segmented } from '../../ui/controls/Segmented'
import { pageViewer } from '../../viewer/open'
import { useBoardHost, useKept } from '../../pane/boardHost'
import { knowledgePracticeSet, PRACTICE_TABS, type SectionKey } from './practiceSet'
import { Unfinished } from './Unfinished'
import styles from './KnowledgePane.module.css'

/**
 * Looked up once while the module loads: without a variant keyed 'practice' the import itself
 * would throw.
 */
const PRACTICE = KNOWLEDGE_VARIANTS.find(({ key }) => key === 'practice')!.label

const enlarge = pageViewer(PRACTICE)

type PracticeTabsProps = {
  assignment: Assignment
  /**
   * Combined with the chosen tab before it reaches a Workbench, so pages under the other tabs get
   * false.
   */
  shown: boolean
  generate: ReactNode
  /** What has to be there before anything can be generated, while that is on its way. */
  first?: ReactNode
}

/**
 * Each page starts when the pupil first comes to it, since all at once would hold up the window, and stays from then on,
 * so that what he filled in is still there after a look at another.
 */
export function PracticeTabs({ assignment, shown, generate, first }: PracticeTabsProps) {
  // The first value is 'flash', and the key has to be one of PRACTICE_TABS, since the lookup
  // further down counts on a match.
  const [tab, setTab] = useKept<SectionKey>('practice', () => 'flash')
  // Begins with the current tab, so that its page is built at once. The list only grows: from
  // ['flash'], choosing another tab adds its key, and going back to 'flash' adds nothing.
  const [opened, setOpened] = useState([tab])
  // Setting state during render makes React render again at once, before the children. The
  // includes test ends that after one round; without it the render would loop.
  if (!opened.includes(tab)) setOpened([...opened, tab])
  const sections = useMemo(() => knowledgePracticeSet(assignment.board), [assignment.board])
  // Falsy when no practice work is on; 'running' and any other truthy value differ only in the
  // title below.
  const works = useWorkOn(assignment, 'practice')
  const coming = (
    <Empty
      data-act="practice-coming"
      title={works === 'running' ? '正在出练习' : '等着出练习'}
      text="闪卡、遮罩和自测会一样一样出现在这里。"
    />
  )
  // Work under way comes before `first`, and `first` before the empty message. All three need the
  // sections to be missing, so existing practice stays on screen while it is made anew.
  if (!sections && works) return coming
  if (!sections && first) return first
  if (!sections) {
    return (
      <Empty
        data-act="practice-empty"
        title="边学边练内容还没生成"
        text={`点本页工具条的「${BUTTONS.generate}」并勾选「${PRACTICE}」即可生成；或在「${settingsPlace('autoexec')}」里开启自动生成。`}
      >
        {generate}
      </Empty>
    )
  }
  const { block, label } = PRACTICE_TABS.find(({ key }) => key === tab)!
  return (
    <div data-pane="practice-map" data-act="practice-host" data-tab={tab} className={styles.practice}>
      <Segmented
        size="s"
        label="练习方式"
        choices={PRACTICE_TABS.map(({ key, label }) => ({
          value: key,
          label,
          disabled: !sections[key].trim(),
          'data-act': `practice-tab-${key}`,
        }))}
        value={tab}
        onValue={setTab}
      />
      {!works && <Unfinished board={assignment.board} block={block} name={label} />}
      {PRACTICE_TABS.map(({ key }) => (
        <div key={key} data-act={`practice-pane-${key}`} hidden={key !== tab}>
          {sections[key].trim() ? (
            opened.includes(key) && (
              <Workbench assignment={assignment} section={sections[key]} shown={shown && key === tab} />
            )
          ) : works ? (
            coming
          ) : (
            <Empty
              data-act={`practice-miss-${key}`}
              title="这一块没生成出来"
              text={`点本页工具条的「${BUTTONS.generate}」并勾选「${PRACTICE}」重出一次即可补齐，另外两格不受影响。`}
            />
          )}
        </div>
      ))}
    </div>
  )
}

type WorkbenchProps = { assignment: Assignment; section: string; shown: boolean }

function Workbench({ assignment, section, shown }: WorkbenchProps) {
  const host = useBoardHost()
  // Keyed on the section's text, so switching tabs doesn't build the page again.
  const code = useMemo(() => buildPracticePage(section), [section])
  // The hook runs for hidden pages too, as hooks must keep their order; only the shown page gets
  // its result as props.
  const find = usePageFind(code, '搜索')
  return (
    <HtmlPageCard
      {...(shown && find)}
      code={code}
      grow
      fileBase={assignmentExportBase(assignment)}
      onFullscreen={enlarge}
      onSelText={host.onSelText}
    />
  )
}
