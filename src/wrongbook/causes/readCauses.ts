/** What the map of causes is drawn from. */
import { pointNames } from '../../../common/lecture/pointNames'
import type { WrongItem } from '../../../common/records/study'
import { isRecord } from '../../../common/settings/normalize'

export interface CauseGraph {
  /** The knowledge point that the question tests. */
  kp: string
  /** Where pupils usually go wrong with it. */
  pits: { name: string; causes: string[] }[]
  causes: string[]
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
const textsOf = (value: unknown): string[] => listOf(value).map(textOf).filter(Boolean)

/** The map that older markings left with an item; whatever else they left there is skipped. */
export const storedCauseGraph = ({ graph }: Pick<WrongItem, 'graph'>): CauseGraph[] =>
  listOf(graph)
    .filter(isRecord)
    .map(({ kp, pits, causes }) => ({
      kp: textOf(kp),
      pits: listOf(pits)
        .filter(isRecord)
        .map((pit) => ({ name: textOf(pit.name), causes: textsOf(pit.causes) })),
      causes: textsOf(causes),
    }))

const pieces = (text: string, between: RegExp): string[] =>
  text
    .split(between)
    .map((piece) => piece.trim())
    .filter(Boolean)

export function causeSentences(text: string | undefined, most: number): string[] {
  const folded = (text ?? '').replace(/[^\S\n]+/g, ' ').trim()
  const sentences = pieces(folded, /[。；;！!？?\n]+/)
  return (sentences.length > 0 || !folded ? sentences : [folded]).slice(0, most)
}

/** Most markings leave no map: then the knowledge points and the reason are put together as one. */
export function fallbackCauseGraph(
  item: Pick<WrongItem, 'knowledgePoint' | 'reason'> & Partial<Pick<WrongItem, 'diagnosis'>>,
): CauseGraph[] {
  // Markings name one point, whose name may hold such signs: be动词（am/is/are）. Older ones put several in a row.
  const point = (item.knowledgePoint ?? '').trim()
  const points = item.diagnosis?.kp?.includes(point) ? [point] : pointNames(point)
  const causes = causeSentences(item.reason, 3)
  if (points.length + causes.length === 0) return []
  return (points.length ? points.slice(0, 3) : ['这道题']).map((kp, at) => ({
    kp,
    pits: [],
    causes: at === 0 ? causes : [],
  }))
}
