/*
 * Tells how an assignment went, from its two logs and its practice record. The logs are read
 * together, reduced to the questions asked and the quiz turns, and these go to the bridge to be
 * put into a gist. Sentences built from the logs and the gist fill the text, and the same logs
 * feed the full window behind the two buttons. A notice that the summary is out of date starts the
 * reading again.
 */
import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import { homeworkOf } from '../../common/assignment/homeworkOf'
import type { Assignment } from '../../common/records/assignment'
import type { QaEntry } from '../../common/records/conversation'
import type { OpEntry } from '../../common/records/ledger'
import { titleOrHeading } from '../assignment/display'
import { flowOf, useTypeFeatures } from '../assignment/features'
import { bridge } from '../bridge'
import { reciteStats, reciteSummaryLines } from '../recite/stats'
import { Button } from '../ui/controls/Button'
import { Problem } from '../ui/controls/Note'
import { Busy } from '../ui/controls/Spinner'
import { useReading } from '../window/keepReading'
import { onParentSummaryDirty } from '../window/summaryDirty'
import { cleanQuizGist } from './gists'
import { LedgerWindow, type Ledger } from './LedgerWindow'
import { asksOf, buildProcessReview, describeQuizTurns, quizTurnsOf } from './summary'
import { useGist } from './useGist'
import styles from './ProcessReview.module.css'

type Logs = { operations: OpEntry[]; questions: QaEntry[] }

/**
 * One object for all renders, so the memos below aren't worked out anew each time while the logs
 * are still missing.
 */
const NOTHING: Logs = { operations: [], questions: [] }

async function readLogs(id: string): Promise<Logs> {
  // If either log can't be read, the whole reading fails; the review is never told from one of
  // them alone.
  const [operations, questions] = await Promise.all([bridge.opLog([id]), bridge.qaLog([id])])
  // Dropped here, menu steps are missing from the sentences and from the log window alike.
  return { operations: operations.filter(({ action }) => action !== 'nav.menu'), questions }
}

/**
 * Changes whenever an item is added, altered or moved, and is empty when there is nothing to sum
 * up. The control character keeps neighbours apart: ['ab', 'c'] and ['a', 'bc'] would otherwise
 * give the same key.
 */
const contentKey = (id: string, items: readonly string[]) =>
  items.length ? `${id}|${items.join('\u0001')}` : ''

/** How one assignment went, in a few sentences, with its logs behind them. */
export const ProcessReview = ({ assignment }: { assignment: Assignment }) => (
  <Review key={assignment.id} assignment={assignment} />
)

/**
 * Keyed by the assignment's id above, so another assignment starts with fresh state and no log
 * window left open from the last one.
 */
function Review({ assignment }: { assignment: Assignment }) {
  const { id, type, practice } = assignment
  const { value: logs, problem, refresh } = useReading('这份作业的过程记录', () => readLogs(id))
  // He may be asking beside it.
  const look = useEffectEvent((about: string) => homeworkOf(about) === id && void refresh())
  // Subscribes once. As an effect event, look still sees the current id and refresh, and it skips
  // notices about other homework.
  useEffect(() => onParentSummaryDirty(look), [])
  const [ledger, setLedger] = useState<Ledger>()

  // Below, `logs` itself is tested to tell "not read yet" from "read and empty", which these two
  // can't show.
  const { operations, questions } = logs ?? NOTHING
  const asks = useMemo(() => asksOf(questions), [questions])
  const turns = useMemo(() => quizTurnsOf(questions), [questions])
  // The time is part of the key but not of what is sent, so the same question asked again later
  // counts as new content.
  const askGist = useGist(
    contentKey(
      id,
      asks.map(({ at, text }) => `${at}:${text}`),
    ),
    () => bridge.summarizeAsks(asks.map(({ text }) => text)),
  )
  // While this is empty, the text falls back to describeQuizTurns, so a quiz is told even without
  // a gist.
  const quizGist = cleanQuizGist(
    useGist(
      contentKey(
        id,
        turns.map(({ block = '', at, text }) => `${block}:${at}:${text}`),
      ),
      () => bridge.summarizeQuizTurns(turns.map(({ block = '', text }) => ({ block, text }))),
    ),
  )
  // useTypeFeatures is a hook, so this call has to run on every render, even before the logs are
  // there; its sentences are shown only once they are.
  const { cycle, assist } = buildProcessReview(assignment, operations, questions, askGist, useTypeFeatures())

  // The recitation facts come from the assignment itself, so they don't wait for the logs and stay
  // when reading fails.
  return (
    <section data-act="weak-review" className={styles.review}>
      <header className={styles.head}>
        <h3 data-act="weak-review-title">过程回顾</h3>
        <Button
          size="s"
          look="plain"
          data-act="weak-open-oplog"
          title="全屏打开这份作业的操作记录（只含这一份）"
          onClick={() => setLedger('op')}
        >
          操作日志
        </Button>
        <Button
          size="s"
          look="plain"
          data-act="weak-open-qalog"
          title="全屏打开这份作业的提问记录（只含这一份）"
          onClick={() => setLedger('qa')}
        >
          对话日志
        </Button>
      </header>
      <div data-act="weak-review-text" className={styles.text}>
        {logs ? (
          <>
            <Told label="作业周期" text={cycle} act="weak-review-cycle" />
            <Told label="作业辅助" text={assist} act="weak-review-assist" />
          </>
        ) : problem ? (
          <Problem>{problem}</Problem>
        ) : (
          <Busy>正在整理这份作业的过程…</Busy>
        )}
        {turns.length > 0 && (
          <Told
            label="完成测验"
            text={quizGist ? `${quizGist}。` : describeQuizTurns(turns)}
            act="weak-review-quiz"
          />
        )}
        {flowOf(type) === 'recite' && (
          <div data-act="weak-recite-facts" className={styles.told}>
            <b>背诵工作台</b>
            <ul>
              {reciteSummaryLines(reciteStats(practice?.logs)).map((line, i) => (
                <li key={line} data-act={`weak-recite-fact-${i}`}>
                  <Numbers text={line} />
                </li>
              ))}
            </ul>
          </div>
        )}
      </div>
      {ledger && (
        <LedgerWindow
          level="confirm"
          prefix="weak-fs"
          ledger={ledger}
          only={titleOrHeading(assignment)}
          assignments={[assignment]}
          operations={operations}
          questions={questions}
          loading={!logs}
          problem={problem}
          onClose={() => setLedger(undefined)}
        />
      )}
    </section>
  )
}

/**
 * Numbers splits with a capturing group, which puts the matches at the odd places: '共 25 分'
 * becomes '共 ', '25', ' 分'. The inner group must stay non-capturing, or that count would shift; it
 * keeps 8:30 in one piece.
 */
const Told = ({ label, text, act }: { label: string; text: string; act: string }) => (
  <div className={styles.told}>
    <b>{label}</b>
    <p data-act={act}>
      <Numbers text={text} />
    </p>
  </div>
)

/** Amounts and clock times stand out. */
const Numbers = ({ text }: { text: string }) =>
  text.split(/(\d+(?::\d+)?)/).map((part, i) =>
    i % 2 ? (
      <span key={i} className="pr-num">
        {part}
      </span>
    ) : (
      part
    ),
  )
