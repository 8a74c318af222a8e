/** Pieces of a text that are read already and wait in it for what stands around them. */

/** What a piece is to the signs beside it. */
export type Kind =
  | 'number'
  | 'unit'
  | 'letter'
  /** AB, H₂O */
  | 'name'
  /** Something to be filled in. */
  | 'gap'
  /** A fraction, a root. */
  | 'whole'
  | 'power'
  | 'open'
  | 'close'
  | 'quote'
  /** ①, 第2题 */
  | 'item'
  | 'han'
  /** Chinese words that lead to a value: 气温是 */
  | 'lead'
  | 'word'
  /** A date, a time, 歼-20: what holds signs that are none. */
  | 'fixed'
  | 'sign'
  /** The end of a clause. */
  | 'point'

/** What something to be calculated with ends and begins with. */
export const ENDS: readonly Kind[] = ['number', 'unit', 'letter', 'name', 'gap', 'whole', 'power', 'close']
export const BEGINS: readonly Kind[] = ['number', 'letter', 'name', 'gap', 'whole', 'open']

export const PART = String.raw`\ue000[^\ue001]*\ue001`

export const part = (kind: Kind | 'log', said: string): string => `\ue000${kind}:${said}\ue001`
