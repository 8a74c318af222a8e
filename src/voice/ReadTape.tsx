/*
 * Shows a growing text in a read-only field and keeps its end in view.
 */
import { useEffect, useRef } from 'react'
import { cx } from '../ui/controls/cx'
import styles from './ReadTape.module.css'

/** What was read aloud, line by line, with the latest in sight. */
export function ReadTape({ text, act, className }: { text: string; act: string; className?: string }) {
  const tape = useRef<HTMLTextAreaElement>(null)
  // Runs once the new text is in the field, so scrollHeight already counts the added line; a
  // render with the same text doesn't move the view.
  useEffect(() => {
    if (tape.current) tape.current.scrollTop = tape.current.scrollHeight
  }, [text])
  return (
    <textarea
      ref={tape}
      readOnly
      data-act={act}
      data-empty={text ? '0' : '1'}
      aria-label="朗读转成文字"
      placeholder="点上面的按钮，读出来的话会一句一句写在这里"
      value={text}
      className={cx(styles.tape, className)}
    />
  )
}
