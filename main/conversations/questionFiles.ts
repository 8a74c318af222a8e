import type { CompanionQa } from '../../common/records/conversation'
import { inDataRoot } from '../base/dataRoot'
import { readJsonFile, replaceJsonLater, type JsonRead } from '../base/files'
import { makeId } from '../base/ids'
import { STORE_VERSION, timeOr } from './sessionFile'

export const COMPANION_QA_CAP = 2000
const QUIZ_QA_CAP = 2000

interface CompanionRow {
  id: string
  text: string
  at: number
  assignmentId: string
  withImage: boolean
}

interface QuizRow {
  id: string
  text: string
  at: number
  assignmentId: string
  block: string
}

interface QuizQa {
  id: string
  text: string
  at?: number
  assignmentId?: string
  block?: string
}

const companionFile = () => inDataRoot('companion', 'qa.json')
const quizFile = () => inDataRoot('quiz', 'qa.json')

function readRows<Row extends { id: string; text: string }>(file: string): { read: JsonRead; rows: Row[] } {
  const read = readJsonFile(file)
  if (read.state !== 'ok') return { read, rows: [] }
  const entries = (read.value as { entries?: unknown } | null)?.entries
  if (!Array.isArray(entries))
    return { read: { state: 'damaged', error: new Error('没有问题列表') }, rows: [] }
  const rows = (entries as (Row | null)[]).filter((row) => row?.id && String(row.text ?? '').trim())
  return { read, rows: rows as Row[] }
}

/** Adds a row unless one of its id is there; a blank question is refused. */
async function append<Row extends { id: string; text: string }>(
  file: string,
  row: Row,
  cap: number,
): Promise<boolean> {
  if (!row.text) return false
  const { read, rows } = readRows<Row>(file)
  if (rows.some((stored) => String(stored.id) === row.id)) return true
  await replaceJsonLater(file, { v: STORE_VERSION, entries: [...rows, row].slice(-cap) }, read)
  return true
}

const common = (entry: CompanionQa | QuizQa) => ({
  id: String(entry.id || makeId('qa', 6)),
  text: String(entry.text ?? '').trim(),
  at: timeOr(entry.at, Date.now()),
  assignmentId: String(entry.assignmentId ?? ''),
})

export const loadCompanionQa = (): CompanionRow[] => readRows<CompanionRow>(companionFile()).rows
export const loadQuizQa = (): QuizRow[] => readRows<QuizRow>(quizFile()).rows

/** Questions to the homework companion, which the page keeps only in memory. */
export function appendCompanionQa(entry: CompanionQa): Promise<boolean> {
  return append(companionFile(), { ...common(entry), withImage: !!entry.withImage }, COMPANION_QA_CAP)
}

/** The pupil's answers in a completion quiz. */
export function appendQuizQa(entry: QuizQa): Promise<boolean> {
  return append(quizFile(), { ...common(entry), block: String(entry.block ?? '') }, QUIZ_QA_CAP)
}
