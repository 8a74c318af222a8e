/*
 * Shows a name beside a small face that carries one of its characters. Both the character and the
 * face's extra class are worked out from the name alone, so the same name gets the same face
 * wherever it appears.
 */
import type { ComponentProps } from 'react'
import { isChinese } from '../../../common/text/chinese'
import { cx } from './cx'
import styles from './Person.module.css'

const grounds = [undefined, styles.star, styles.blank]

/** The last character of a Chinese name is the one friends use; other names start with theirs. */
function initial(name: string): string {
  // Spreading splits by code point, so a character made of two UTF-16 units isn't cut in half.
  const letters = [...name.trim()]
  const last = letters.at(-1) ?? '?'
  return isChinese(last) ? last : (letters[0] ?? '?').toUpperCase()
}

export function Avatar({ name, className, ...rest }: ComponentProps<'span'> & { name: string }) {
  // The sum picks the ground: "Al" gives 65 + 108 = 173, and 173 % 3 = 2 takes `styles.blank`.
  const sum = [...name].reduce((total, letter) => total + (letter.codePointAt(0) ?? 0), 0)
  return (
    <span aria-hidden {...rest} className={cx(styles.face, grounds[sum % grounds.length], className)}>
      {initial(name)}
    </span>
  )
}

export const Person = ({ name, className, ...rest }: ComponentProps<'span'> & { name: string }) => (
  <span {...rest} className={cx(styles.person, className)}>
    <Avatar name={name} />
    <span className={styles.name} title={name}>
      {name}
    </span>
  </span>
)
