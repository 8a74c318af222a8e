/*
 * Shows the result of an answer as a sign with a word. With the word visible, the sign is hidden
 * from screen readers so that the result isn't read twice; with `signOnly` the sign carries the
 * word as its label.
 */
import { Check, Minus, X } from 'lucide-react'
import type { ComponentProps } from 'react'
import { cx } from './cx'
import styles from './Badge.module.css'

/**
 * The keys also serve as class names in `Badge.module.css`.
 */
const verdicts = {
  ok: { word: '对', Sign: Check },
  bad: { word: '错', Sign: X },
  blank: { word: '未作答', Sign: Minus },
  unknown: { word: '存疑', Sign: () => <b>?</b> },
}

type VerdictProps = ComponentProps<'span'> & {
  verdict: keyof typeof verdicts
  /** Only the sign, where the word would repeat itself in every row; it is still read out. */
  signOnly?: boolean
}

export function Verdict({ verdict, signOnly, className, children, ...rest }: VerdictProps) {
  const { word, Sign } = verdicts[verdict]
  return (
    <span {...rest} className={cx(styles.verdict, styles[verdict], className)}>
      <span
        className={styles.sign}
        {...(signOnly ? { role: 'img', 'aria-label': word, title: word } : { 'aria-hidden': true })}
      >
        <Sign />
      </span>
      {!signOnly && (children ?? word)}
    </span>
  )
}
