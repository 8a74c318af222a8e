import type { ReactNode } from 'react'

/** `s` for dense rows, `m` as usual, `l` where young pupils press. */
export type Size = 's' | 'm' | 'l'

export type Tone = 'neutral' | 'accent' | 'star' | 'right' | 'wrong'

/** Attributes such as `data-act`, for controls that take their parts as a list of objects. */
export type DataAttributes = { [name: `data-${string}`]: string | number | boolean | undefined }

export type Choice<T extends string> = DataAttributes & {
  value: T
  label: ReactNode
  /** Read out where the label is only a sign. */
  name?: string
  title?: string
  disabled?: boolean
}

/** Splits a choice into what the control reads and the `data-*` attributes that go on its element. */
export function dataAttributesOf(item: DataAttributes): DataAttributes {
  return Object.fromEntries(Object.entries(item).filter(([name]) => name.startsWith('data-')))
}
