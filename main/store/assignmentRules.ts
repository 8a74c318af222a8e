import { isFixedTypeId, normalizeTypeValue } from '../../common/assignment/types'
import { withNotesOf } from '../../common/lecture/pageNotes'
import type { Assignment, AssignmentBoard, AssignmentPatch } from '../../common/records/assignment'
import type { WrongItem } from '../../common/records/study'
import { readDay } from '../../common/time/days'
import { isRecord } from '../../common/settings/normalize'
import { isShared, mayHold } from './recordText'

/** Members that earlier versions generated and no screen shows any more. */
const RETIRED_BOARD_KEYS = ['knowledgeMapDetailed', 'previewDetailed'] as const
const RETIRED_WORDS = RETIRED_BOARD_KEYS.map((key) => Buffer.from(`"${key}"`))

function withoutRetired(row: Assignment): Assignment {
  if (!RETIRED_WORDS.some((word) => mayHold(row, word))) return row
  const { board } = row
  if (!isRecord(board) || !RETIRED_BOARD_KEYS.some((key) => Object.hasOwn(board, key))) return row
  const rest: Record<string, unknown> = { ...board }
  for (const key of RETIRED_BOARD_KEYS) delete rest[key]
  return { ...row, board: rest as AssignmentBoard }
}

const NAMES = Buffer.from('"names"')

/** Some versions stored the texts of the photos under the photos' names. */
function withListedTexts(row: Assignment): Assignment {
  if (!Object.hasOwn(row, 'transcripts')) return row
  // The texts are long, and those of all homework are parsed only where nothing else can tell.
  const isListed = isShared(row) ? mayHold(row, NAMES) : row.transcripts?.names
  if (isListed || !row.transcripts) return row
  const texts: Record<string, unknown> = { ...row.transcripts }
  const before = row.images?.before ?? []
  const names = [...new Set([...before, ...Object.keys(texts)])].filter(
    (name) => typeof texts[name] === 'string',
  )
  return { ...row, transcripts: { names, texts: names.map((name) => texts[name] as string) } }
}

/** Backups, earlier versions and failing disks may bring a record that lacks members. */
export const leastAssignment = ({ id }: Assignment): Partial<Assignment> => ({
  // Its id begins with the day on which it was registered.
  date: readDay(/^a(\d{8})-/.exec(id)?.[1] ?? ''),
  subject: '',
  type: 'other',
  title: '',
  description: '',
  requirement: '',
  images: { before: [], after: [] },
  analysisStatus: 'pending',
  studyStatus: 'todo',
  meta: {},
  wrongItemIds: [],
  createdAt: 0,
  updatedAt: 0,
})

/** Brings what earlier versions stored up to date. */
export function renewAssignment(row: Assignment): Assignment {
  const renewed = withListedTexts(withoutRetired(row))
  return isFixedTypeId(row.type) ? renewed : { ...renewed, type: normalizeTypeValue(row.type) }
}

/**
 * Lays a patch over a stored assignment. Photos, flags and board are merged one level deep, everything else is
 * replaced whole; without a board on either side there is none, since its absence means that nothing was
 * generated yet.
 */
export function patched(stored: Assignment, patch: AssignmentPatch, now = Date.now()): Assignment {
  const { board: _, ...rest } = { ...stored, ...patch }
  const board = { ...stored.board, ...patch.board }
  const images = { ...stored.images, ...patch.images }
  if (patch.images && board.lectureReport)
    board.lectureReport = withNotesOf(board.lectureReport, stored.images.after, images.after)
  return {
    ...rest,
    ...((stored.board || patch.board) && { board }),
    images,
    meta: { ...stored.meta, ...patch.meta },
    id: stored.id,
    updatedAt: now,
  } as Assignment
}

/** A wrong item with the day of its homework, and its subject unless it has its own. */
export function following(item: WrongItem, homework: Pick<Assignment, 'date' | 'subject'>): WrongItem {
  const { date } = homework
  const subject = item.ownSubject ?? homework.subject
  return item.date === date && item.subject === subject ? item : { ...item, date, subject }
}
