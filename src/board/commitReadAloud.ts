import type { ReadAloudRecord } from '../../common/records/assignment'
import { applyAssignmentPatch } from '../assignment/actions'
import { oneByOne } from '../../common/order/oneByOne'
import { showToast } from '../window/toast'
import { readAssignment } from '../assignment/stored'
import { requestErrorText } from '../window/requestError'
import {
  addReadAloudChars,
  appendReadAloudText,
  markReadAloudMatched,
  type ReadAloudPane,
} from '../assignment/readAloud'

type Run = { pane: ReadAloudPane; chars: number; passed: boolean; text: string }

const added = (record: ReadAloudRecord | undefined, { pane, chars, passed, text }: Run) =>
  markReadAloudMatched(appendReadAloudText(addReadAloudChars(record, pane, chars), pane, text), pane, passed)

/** What is not stored yet, by assignment: a run whose write failed goes along with the next one. */
const waiting = new Map<string, Run[]>()
const inTurn = oneByOne()

/** Adds what was read aloud to the record as it is by then, one write after another. */
export function commitReadAloud(id: string, run: Run): Promise<void> {
  waiting.set(id, [...(waiting.get(id) ?? []), run])
  return inTurn(async () => {
    const runs = waiting.get(id) ?? []
    if (runs.length === 0) return
    try {
      const now = await readAssignment(id)
      const readAloud = runs.reduce<ReadAloudRecord>(added, now?.readAloud ?? {})
      if (await applyAssignmentPatch(id, { readAloud }))
        waiting.set(id, (waiting.get(id) ?? []).slice(runs.length))
    } catch (error) {
      showToast(`这次朗读还没存下来：${requestErrorText(error)}`)
    }
  })
}
