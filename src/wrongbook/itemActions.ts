/** What a pupil can do with a wrong item, wherever it is shown. */
import { useEffect, useMemo, useState } from 'react'
import { createStore, useStore } from 'zustand'
import type { Assignment } from '../../common/records/assignment'
import type { WrongItem, WrongState } from '../../common/records/study'
import { withoutUnderlines } from '../../common/text/underlined'
import { isDeleted } from '../assignment/actions'
import { bookTitle } from '../assignment/bookTitle'
import { wholeQuestion } from '../question/question'
import { openBoardWithAsk } from '../board/openBoard'
import { answerPhotos } from '../photo/answerPhotos'
import { showToast } from '../window/toast'
import { useHere } from '../ui/layers/here'
import { currentItem, setWrongState, setWrongSummary, summaryQuestion } from './items'
import { openCauseGraph, openMasteryCheck, openWrongMaster } from './openWrongItem'

/** An item as it is shown. */
export interface ShownItem {
  item: WrongItem
  /** The question itself. */
  stem: string
  /** Names the homework in questions to the tutor. */
  heading: string
  /** The homework, as far as it is known. */
  assignment?: Pick<Assignment, 'title' | 'images' | 'content'>
}

export interface WrongItemActions {
  setState: (item: WrongItem, state: WrongState) => void
  learn: (shown: ShownItem) => void
  check: (shown: ShownItem) => void
  explain: (shown: ShownItem) => void
}

const NO_LONGER = '这道题已经不在错题库里了。'

type Ask = (item: WrongItem, text: string, focus: string) => void

/** Which text such a question is about, only the homework's title tells. */
const OF_A_TEXT = /课文|原文|文中|本文|全文|文章|作者|这篇|选文|诗中|诗人/

function withTitle(question: string, title = ''): string {
  const of = title.trim()
  return of && OF_A_TEXT.test(question) ? `（这道题出自作业${bookTitle(of)}）\n${question}` : question
}

const windowOf = ({ item, stem, assignment }: ShownItem) => ({
  item,
  stem,
  whole: withTitle(wholeQuestion(assignment?.content, item, stem), assignment?.title),
  photos: assignment ? answerPhotos(assignment) : [],
})

function actionsWith(ask: Ask, setProblem: (problem: string) => void): WrongItemActions {
  /** A success leaves alone what another change had to say. */
  const change = async (run: () => Promise<string>) => {
    setProblem('')
    const why = await run()
    if (why) setProblem(why)
  }
  const changeCurrent = (item: WrongItem, run: (now: WrongItem) => Promise<string>) =>
    change(async () => {
      const now = currentItem(item)
      if (now) return run(now)
      return (await isDeleted(item.assignmentId)) ? NO_LONGER : `这份作业重新批改过，${NO_LONGER}`
    })

  return {
    setState: (item, state) => void change(() => setWrongState(item, state)),
    learn: (shown) => openWrongMaster(windowOf(shown)),
    check: (shown) =>
      openMasteryCheck({
        ...windowOf(shown),
        onPass: () => void changeCurrent(shown.item, (now) => setWrongState(now, 'mastered')),
      }),
    explain: ({ item, stem: printed, heading }) => {
      const stem = withoutUnderlines(printed)
      openCauseGraph({
        // The graph shows this as the question, and not the heading of the report.
        item: { ...item, questionText: stem || item.questionText },
        selfSummary: item.selfSummary ?? '',
        onSummarySubmit: (summary) =>
          void changeCurrent(item, async (now) => {
            const why = await setWrongSummary(now.id, summary)
            const { text, focus } = summaryQuestion(now, heading, stem, summary)
            ask(now, text, focus)
            return why
          }),
      })
    },
  }
}

const askOnBoard: Ask = ({ assignmentId }, text, focus) => void openBoardWithAsk(assignmentId, text, focus)

/**
 * `ask` hands the tutor the question about a summary that the pupil has written. `problem` is why the last thing could
 * not be done. A minimised window may end its work when the screen that opened it is long gone, or out of
 * sight.
 */
export function useItemActions(ask = askOnBoard): { problem: string; actions: WrongItemActions } {
  const [screen] = useState(() => createStore(() => ({ here: false, problem: '' })))
  const shown = useHere()
  useEffect(() => {
    screen.setState({ here: shown })
    return () => screen.setState({ here: false })
  }, [screen, shown])
  const actions = useMemo(() => {
    const here = () => screen.getState().here
    return actionsWith(
      (...question) => (here() ? ask : askOnBoard)(...question),
      (problem) => {
        if (here()) screen.setState({ problem })
        else if (problem) showToast(problem)
      },
    )
  }, [ask, screen])
  return { problem: useStore(screen, ({ problem }) => problem), actions }
}
