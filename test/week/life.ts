// What else a pupil leaves behind in a week: conversations, saved questions, a study of mistakes, stars.
import type { ChatMessage } from '../../common/records/conversation'
import {
  buildMergeInput,
  mergedEntry,
  parseMergeOutput,
  pickMergeSources,
} from '../../common/knowledge/knowledgeCore'
import { todayStr } from '../../common/time/date'
import { addDays, mondayOf } from '../../common/time/days'
import { saveKbSession } from '../../main/conversations/boardSessions'
import { saveConversation } from '../../main/conversations/days'
import { saveChatConversation } from '../../main/conversations/mainChat'
import { saveReportSession } from '../../main/conversations/reportSession'
import { addFavorite } from '../../main/ledgers/favorites'
import { writeLedger } from '../../main/ledgers/rewardStore'
import { recordToken } from '../../main/ledgers/tokenLog'
import { addAskBagItem } from '../../main/store/askBag'
import { upsertDateEntry } from '../../main/store/conversationDays'
import { loadKb, upsertKb } from '../../main/store/knowledge'
import { loadWrongItems, setWrongItemState, setWrongItemSummary } from '../../main/store/wrongItems'
import { PAPERS } from '../samples/exercises'
import { outlineOf } from '../samples/texts'
import { mergedMap } from '../services/mergedMap'
import type { HomeworkKey } from './homework'

type Ids = Record<HomeworkKey, string>
/**
 * Gives a time in milliseconds, counted back from today: `moment(2, 21, 5)` is 21:05 two days ago.
 */
type Moment = (daysAgo: number, hour: number, minute?: number) => number

const MINUTE = 60_000

/** A dialogue in turns, the pupil first; the last turn was at `end`. */
const dialogue = (name: string, end: number, turns: string[]): ChatMessage[] =>
  turns.map((text, i) => ({
    id: `${name}-${i}`,
    role: i % 2 ? 'ai' : 'user',
    text,
    at: end - (turns.length - 1 - i) * MINUTE,
    ...(i % 2 === 0 && { source: i % 4 ? ('voice' as const) : ('text' as const) }),
  }))

/**
 * `dialogue` gives the roles by position, so turns must alternate and begin with the pupil;
 * inserting a single one would swap all roles after it. Backslashes are doubled because a string
 * literal would drop a single one before a letter such as the s of `\sqrt`.
 */
const TODAY_CHAT = [
  '吸管那道题我用 $7^2-3^2$ 算的，为什么不对？',
  '你已经想到用勾股定理了，很好。先在图上标一标：**直角在哪里？** 直角对着的那条边才是斜边。\n\n吸管是斜着放的，它会是直角边还是斜边呢？',
  '是斜边……那应该用加法？',
  '对，你自己发现了！还差一小步：题目给的 3 cm 是**半径**，横着穿过杯底的是哪条线？\n\n$$l=\\sqrt{d^2+h^2}$$\n\n把 $d$ 换成你找到的长度，再算一次给我看。',
  '是直径 6 cm，所以 $\\sqrt{36+49}=\\sqrt{85}$，大约 9.2！',
  '完全正确。🎉 你这次做对了两件事：先找直角，再看清给的是半径还是直径。\n\n| 容易混的 | 怎么分清 |\n|---|---|\n| 直角边和斜边 | 斜边对着直角 |\n| 半径和直径 | 直径是半径的 2 倍 |\n\n想再来一道类似的吗？',
]

const ENGLISH_CHAT = [
  'sat 是什么意思？这里为什么用 came？',
  'sat 是 sit 的过去式，意思是“坐下了”。\n\n这句话说的两件事发生在同一段时间里。既然坐下是过去的事，妈妈走过来呢？',
  '也是过去，所以 come 要变成 came。',
  '对！以后填动词，先在句子里找**时间线索**，再决定形式。',
]

/**
 * Adds to a store that already holds the homework: `ids` must be complete, and the wrong items and
 * knowledge maps that `writeStudy` reads are not made here.
 */
export async function writeLife(ids: Ids, moment: Moment): Promise<void> {
  await writeDialogues(ids, moment)
  for (const [daysAgo, turns] of [
    [0, TODAY_CHAT],
    [1, ENGLISH_CHAT],
  ] as const) {
    // The time of the last turn. Today's six turns run from 19:55 to 20:00, yesterday's four from
    // 19:57.
    const at = moment(daysAgo, 20)
    const date = todayStr(at)
    // The first 16 characters of the pupil's first turn, for yesterday 「sat 是什么意思？这里为什么用」.
    const title = turns[0]!.slice(0, 16)
    // The turns are copied because `as const` makes the list around them readonly, while
    // `dialogue` takes a plain array.
    const messages = dialogue(`day${daysAgo}`, at, [...turns])
    await saveConversation({ id: `cday${daysAgo}`, date, title, createdAt: at, updatedAt: at, messages })
    // The entry of the day repeats date, title and time of the conversation, and its count has to
    // be that of the messages just saved: 6 for today, 4 for yesterday.
    await upsertDateEntry({ date, title, messageCount: messages.length, updatedAt: at })
  }
  await writeStudy(ids, moment)
  await writeStars(moment)
  writeCosts(moment)
}

async function writeDialogues(ids: Ids, moment: Moment): Promise<void> {
  const now = moment(0, 20)
  const times = { createdAt: moment(1, 20), updatedAt: now }
  // Holds both days in one conversation, the older first so that times rise. Names and end times
  // are those used in `writeLife`, so each message has the same id and time here as in the
  // conversation of its day.
  await saveChatConversation({
    id: 'cweek',
    date: todayStr(now),
    title: '',
    ...times,
    messages: [...dialogue('day1', moment(1, 20), ENGLISH_CHAT), ...dialogue('day0', now, TODAY_CHAT)],
  })
  await saveKbSession({
    id: 'ckb',
    assignmentId: ids.math,
    block: 'map',
    title: '思维导图',
    ...times,
    messages: dialogue('kb', now, [
      '勾股定理的逆定理和勾股定理有什么不一样？',
      '勾股定理是**先知道有直角**，再得到三边的关系。\n\n逆定理反过来：**先知道三边的关系**，再判断有没有直角。你那道 6、8、11 的题用的是哪一个？',
    ]),
  })
  await saveReportSession({
    id: 'report',
    ...times,
    messages: dialogue('report', now, [
      '我这周哪一科错得最多？',
      '这 7 天里，**数学和物理**的错题最多。数学集中在“先找直角、分清斜边”，物理集中在单位换算。\n\n今天先把吸管那道题重做一遍，10 分钟就够。',
    ]),
  })
}

async function writeStudy(ids: Ids, moment: Moment): Promise<void> {
  // The list may be empty; then `english` is undefined and nothing is marked.
  const [english] = loadWrongItems({ subject: '英语' })
  if (english) {
    await setWrongItemState(english.id, 'mastered')
    await setWrongItemSummary(english.id, '先找时间线索再填动词。sat 是过去式，所以 come 变 came。')
  }
  // Looks for the assignment as well as the subject, because 'math' and 'ladder' share a paper:
  // only an item of the quiz five days ago is mastered, and those of today's work keep their
  // state.
  const mathematics = loadWrongItems({ subject: '数学' }).find(
    ({ assignmentId }) => assignmentId === ids.ladder,
  )
  if (mathematics) await setWrongItemState(mathematics.id, 'mastered')

  // A question without a key belongs to no homework: it counts as entered by hand and gets no
  // `assignmentId`.
  const questions: [text: string, subject: string, key: HomeworkKey | undefined, daysAgo: number][] = [
    ['为什么带根号的数不一定是无理数？', '数学', 'math', 0],
    ['同样大的铁块和木块，为什么铁块更重？这和密度有什么关系？', '物理', 'density', 3],
    ['「欣欣然张开了眼」为什么不直接写「醒了」？', '语文', 'recite', 1],
    ['neither 和 either 怎么分？', '英语', undefined, 2],
  ]
  for (const [i, [text, subject, key, daysAgo]] of questions.entries()) {
    const createdAt = moment(daysAgo, 19, 30)
    // The state hangs on the position in the list: the fourth question is the mastered one, an
    // hour after it was asked at 19:30. Reordering the questions would move that state to another.
    await addAskBagItem({
      id: `qweek${i}`,
      text,
      subject,
      source: key ? '作业提问' : '手动登记',
      ...(key && { assignmentId: ids[key] }),
      state: i === 3 ? 'mastered' : 'open',
      createdAt,
      ...(i === 3 && { masteredAt: createdAt + 60 * MINUTE }),
    })
  }

  await mergeLastWeek()
  await addFavorite(outlineOf(PAPERS.density), '密度这一章')
}

/** One map of last week's mathematics. */
async function mergeLastWeek(): Promise<void> {
  // Monday of last week. If this Monday is the 12th, the range runs from the 5th to the 11th, a
  // Sunday. The homework of seven days ago falls into it on whatever day the week is written.
  const from = addDays(mondayOf(), -7)
  const options = { subject: '数学', from, to: addDays(from, 6), scope: 'week' }
  // `used` goes on to `mergedEntry`, so that the entry names the sources that went into the text
  // rather than all that were picked.
  const { used, text } = buildMergeInput(pickMergeSources(loadKb(), options))
  const map = parseMergeOutput(
    mergedMap(`这是【数学】在 ${from} ~ ${options.to} 这段时间里的知识图谱。\n\n${text}`) ?? '',
  )
  // Takes the real clock, not `moment`: the map is made now, though it is about last week.
  await upsertKb(mergedEntry(options, used, map ?? '', Date.now()))
}

async function writeStars(moment: Moment): Promise<void> {
  // The stars are matched by index, so both lists must keep the same length: 3 six days ago, 4
  // five days ago, up to 4 yesterday, 22 in all.
  const days = [6, 5, 3, 2, 1].map((daysAgo, i) => ({
    day: todayStr(moment(daysAgo, 12)),
    stars: [3, 4, 6, 5, 4][i]!,
    at: moment(daysAgo, 21),
  }))
  // The spin comes five minutes after that day's stars. By then 3 + 4 + 6 + 5 = 18 are earned,
  // enough for the cost of 10; at the end of the week 12 are left.
  const spin = { id: 'spin-week', at: moment(2, 21, 5), cost: 10, prize: '周末看一场电影', redeemedAt: 0 }
  await writeLedger({ version: 1, days, spins: [spin] })
}

function writeCosts(moment: Moment): void {
  // Kind, purpose, prompt tokens and completion tokens. `as const` keeps the kinds as literal
  // types instead of strings.
  const calls = [
    ['vision', '作业分析', 2400, 900],
    ['text', '作业分析', 1500, 2600],
    ['text', '聊天', 900, 240],
    ['vision', '单题复核', 1300, 420],
  ] as const
  // Six days with four calls each make 24 records. A day adds up to 10,260 tokens, the whole week
  // to 61,560. The day without homework, four days ago, has no calls either.
  for (const daysAgo of [6, 5, 3, 2, 1, 0]) {
    for (const [kind, capability, promptTokens, completionTokens] of calls) {
      recordToken({
        ts: moment(daysAgo, 18),
        kind,
        capability,
        provider: 'ark',
        model: 'doubao-seed-2-1-lite-260915',
        thinking: 'enabled',
        promptTokens,
        completionTokens,
        totalTokens: promptTokens + completionTokens,
        latencyMs: 3200,
        success: true,
      })
    }
  }
}
