/*
 * Shows one map at a time, either of a week or of a collected favourite, with the lists to choose
 * from beside it and a conversation about it on demand. The chosen subject and week go through
 * `useWeek`, the chosen favourite through `useFavorites`; `shown` is made from one of the two, and
 * the map, the question button and the drawer all work from it. Several states hold only what the
 * pupil wants, and the drawing checks them against what exists, so a choice whose data has gone
 * takes no effect without being reset.
 */
import { BUTTONS } from '../../common/names'
import { useEffect, useId, useMemo, useState } from 'react'
import type { PageQaDrawerProps } from '../ask/PageQaDrawer'
import { useDay } from '../assignment/day'
import { explainSelectionPrompt } from '../assignment/tutorQuestions'
import { setFindTerm } from '../rich/page/PageFindBox'
import { Empty } from '../ui/controls/Empty'
import { Problem } from '../ui/controls/Note'
import { Busy } from '../ui/controls/Spinner'
import { TabPanel } from '../ui/controls/TabPanel'
import { Tabs } from '../ui/controls/Tabs'
import { useEscape } from '../ui/layers/useEscape'
import { goHome } from '../window/navigation'
import { AskButton, AskDrawer } from './AskDrawer'
import { kbSubjectCounts } from './entries'
import { KnowledgeMap } from './KnowledgeMap'
import { loadKnowledge, useKnowledge } from './knowledgeBase'
import { MergeBar } from './MergeBar'
import { askedMap, shownFavorite, shownWeek } from './shown'
import { FavoriteList, WeekList } from './SideLists'
import { useFavorites } from './useFavorites'
import { useWeek } from './useWeek'
import styles from './KnowledgeBaseView.module.css'

const ALL_SUBJECTS = '全部'

const ALL = 'all'
const FAVORITES = 'favorites'
const FAVORITES_TAB = {
  value: FAVORITES,
  label: BUTTONS.collected,
  title: '查看对话里收藏的导图',
  'data-act': 'kbv-favorites',
}
/**
 * The prefix keeps a subject that happens to be called `all` or `favorites` apart from the two
 * fixed tabs.
 */
const tabOf = (subject: string) => `subject ${subject}`

/** What each week was about, as one map to wander through and to ask about. */
export function KnowledgeBaseView() {
  const { entries, loaded, problem } = useKnowledge()
  // Empty means all subjects. The wish is kept even while its subject is absent from `subjects`,
  // and counts again once it returns.
  const [wanted, setSubject] = useState('')
  const subjects = useMemo(() => kbSubjectCounts(entries), [entries])
  // One whose last homework has got another subject counts as none chosen.
  const subject = subjects.some((one) => one.subject === wanted) ? wanted : ''
  const [selectedWeek, setSelectedWeek] = useState('')
  // Only a wish: `merged` below also requires that the week has a merged map.
  const [wantsMerged, setWantsMerged] = useState(false)
  /** The favourites are shown in place of the weeks. */
  const [favoritesMode, setFavoritesMode] = useState(false)
  // Outlives leaving the favourites, so coming back shows the same one if it is still in the list.
  const [favoriteId, setFavoriteId] = useState('')
  const [asking, setAsking] = useState(false)
  const [prefill, setPrefill] = useState<PageQaDrawerProps['prefill']>()
  // Ties the tabs to the panel they control; both get the same id.
  const panel = useId()

  // Empties the search term of this room on entry, so that no earlier search marks the maps.
  useEffect(() => setFindTerm('kb', ''), [])
  // They follow every change of a homework, also on a board that was opened from here.
  const heads = useDay((day) => day.heads)
  // Runs on entry and whenever `heads` is replaced. The result arrives through `useKnowledge`, so
  // nothing is awaited here.
  useEffect(() => void loadKnowledge(), [heads])

  const week = useWeek(subject, selectedWeek)
  // With the wish set, changing to a week without a merged map shows its ordinary content, and a
  // week that has one shows it merged again.
  const merged = wantsMerged && !!week.merge.map
  const favorites = useFavorites(favoritesMode)
  // Undefined before a choice, before the list is read, and after the chosen favourite has left
  // the list.
  const favorite = favorites.list?.find(({ id }) => id === favoriteId)
  const shown = useMemo(
    () => (favoritesMode ? shownFavorite(favorite) : shownWeek(week, subject, merged)),
    [favoritesMode, favorite, week, subject, merged],
  )
  // The same `shown` keeps the same object, so a drawing for other reasons does not hand the
  // conversation a new one.
  const asked = useMemo(() => askedMap(shown), [shown])
  /** A week without a map hides the conversation until there is one again. */
  const drawerOpen = asking && !!asked
  // Escape goes back one step at a time: first it closes the conversation, and only without one
  // does it leave the room.
  useEscape(() => (drawerOpen ? setAsking(false) : goHome()), 'modal')

  // The favourites win over the subject, which stays remembered beneath them: with 数学 chosen,
  // leaving them marks 数学 again.
  const tab = favoritesMode ? FAVORITES : subject ? tabOf(subject) : ALL
  // Takes an empty string for the tab of all subjects. It also ends the favourites, so a click on
  // any subject leads back to the weeks.
  const open = (subject: string) => {
    setSubject(subject)
    // The same week stays on the stage.
    setSelectedWeek(week.from)
    setFavoritesMode(false)
  }
  // A second choice of the same tab leads back to the weeks. The conversation closes, since the
  // map it was about leaves the stage.
  const toggleFavorites = () => {
    setFavoritesMode(!favoritesMode)
    setAsking(false)
  }
  // Turns a piece of the map into a prepared question and opens the conversation with it.
  const askNode = (text: string) => {
    // A favourite is asked about without a subject, even if one is still chosen for the weeks.
    const of = favoritesMode ? '' : subject
    // The number rises with each request, 1, 2 and so on, so asking about the same text twice
    // still gives a different `prefill`.
    setPrefill((before) => ({
      text: explainSelectionPrompt(of, shown.title, text),
      focus: text,
      nonce: (before?.nonce ?? 0) + 1,
    }))
    setAsking(true)
  }

  // A defined `code` puts the map on the stage. Otherwise the favourites ask for a choice, while
  // the weeks call themselves empty only once `loaded` is true; before that they show the waiting
  // sign, or nothing if a problem is already told at the top.
  return (
    <section className={styles.room}>
      {problem && (
        <Problem data-act="kbv-error" className={styles.failed}>
          {problem}
        </Problem>
      )}
      <header className={styles.bar}>
        <Tabs
          id={panel}
          label="学科"
          className={styles.tabs}
          value={tab}
          tabs={[
            { value: ALL, label: ALL_SUBJECTS, title: '所有学科混在一张图里', 'data-act': 'kbv-all' },
            ...subjects.map(({ subject, count }) => ({
              value: tabOf(subject),
              label: subject,
              title: `${count} 份带图谱的作业`,
              count,
              calm: true,
              'data-act': 'kbv-subject',
              'data-subject': subject,
            })),
            // Once the subjects are there, which would push it aside.
            ...(loaded || problem ? [FAVORITES_TAB] : []),
          ]}
          onValue={(value) =>
            value === FAVORITES
              ? toggleFavorites()
              : open(subjects.find(({ subject }) => tabOf(subject) === value)?.subject ?? '')
          }
        />
        <span className={styles.tip}>每周盘点知识大纲，温故而知新！</span>
        <AskButton
          asked={asked}
          open={drawerOpen}
          title={
            favoritesMode
              ? asked
                ? '就这张收藏导图提问（资料是这张图本身）'
                : '先从左侧选一个收藏'
              : asked
                ? '就这一周这张大纲提问（资料是这张图本身）'
                : '这一周还没有图谱，先换一周或切一版'
          }
          onOpen={() => setAsking(true)}
        />
      </header>
      <TabPanel data-dock-room tabs={panel} value={tab} className={styles.body}>
        <nav className={styles.side}>
          {favoritesMode ? (
            <FavoriteList favorites={favorites} chosen={favoriteId} onPick={setFavoriteId} />
          ) : (
            <WeekList week={week} loaded={loaded} merged={merged} onPick={setSelectedWeek} />
          )}
        </nav>
        <div className={styles.stage}>
          {!favoritesMode && asked && (
            <MergeBar key={week.merge.id} merge={week.merge} merged={merged} onMerged={setWantsMerged} />
          )}
          {shown.code !== undefined ? (
            <KnowledgeMap
              shown={{ ...shown, code: shown.code }}
              bagSubject={favoritesMode ? '' : subject}
              favorite={favoritesMode}
              resolve={favoritesMode || merged ? undefined : week.resolve}
              onAsk={askNode}
            />
          ) : favoritesMode ? (
            <Empty className={styles.empty} title="从左侧选择一个收藏，查看它的导图。" />
          ) : loaded ? (
            <Empty
              data-act="kbv-empty"
              className={styles.empty}
              title={`这一周还没有带思维导图的作业。${subject && `换一周，或切回「${ALL_SUBJECTS}」看看。`}`}
              text="作业分析好以后，它的思维导图会自动收进来。"
            />
          ) : (
            !problem && <Busy className={styles.empty}>正在翻开这几周的大纲…</Busy>
          )}
        </div>
        {drawerOpen && <AskDrawer asked={asked} prefill={prefill} onClose={() => setAsking(false)} />}
      </TabPanel>
    </section>
  )
}
