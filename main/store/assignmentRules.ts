import { isFixedTypeId, normalizeTypeValue } from '../../common/assignment/types'
import type { Assignment, AssignmentBoard, AssignmentPatch } from '../../common/records/assignment'
import { isRecord } from '../../common/settings/normalize'

/** Members that earlier versions generated and no screen shows any more. */
const RETIRED_BOARD_KEYS = ['knowledgeMapDetailed', 'previewDetailed'] as const

interface Scrubbed {
  list: Assignment[]
  changed: number
}

function scrubRetiredBoardData(rows: readonly Assignment[]): Scrubbed {
  return scrub(rows, (row) => {
    const { board } = row
    if (!isRecord(board) || !RETIRED_BOARD_KEYS.some((key) => Object.hasOwn(board, key))) return row
    const rest: Record<string, unknown> = { ...board }
    for (const key of RETIRED_BOARD_KEYS) delete rest[key]
    return { ...row, board: rest as AssignmentBoard }
  })
}

function scrubLegacyTypeValues(rows: readonly Assignment[]): Scrubbed {
  return scrub(rows, (row) =>
    isFixedTypeId(row.type) ? row : { ...row, type: normalizeTypeValue(row.type) },
  )
}

function scrub(rows: readonly Assignment[], clean: (row: Assignment) => Assignment): Scrubbed {
  const list = rows.map(clean)
  return { list, changed: list.filter((row, i) => row !== rows[i]).length }
}

export function bringUpToDate(rows: Assignment[]): Assignment[] {
  const boards = scrubRetiredBoardData(rows)
  const types = scrubLegacyTypeValues(boards.list)
  return boards.changed + types.changed > 0 ? types.list : rows
}

/**
 * Lays a patch over a stored assignment. Photos, flags and board are merged one level deep, everything else is
 * replaced whole; without a board on either side there is none, since its absence means that nothing was
 * generated yet.
 */
export function patched(stored: Assignment, patch: AssignmentPatch, now = Date.now()): Assignment {
  const { board: _, ...rest } = { ...stored, ...patch }
  const board = stored.board || patch.board ? { board: { ...stored.board, ...patch.board } } : {}
  return {
    ...rest,
    ...board,
    images: { ...stored.images, ...patch.images },
    meta: { ...stored.meta, ...patch.meta },
    id: stored.id,
    updatedAt: now,
  } as Assignment
}
