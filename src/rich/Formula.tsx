import { memo, useMemo } from 'react'
import { renderLatex } from './renderLatex'
import styles from './Formula.module.css'

/** A formula with the signs beside it, on one line. */
export const Held = ({ children }: { children?: React.ReactNode }) => (
  <span className={styles.held}>{children}</span>
)

/** One typeset formula. The only place where the page takes HTML as a text: it comes from the typesetter alone. */
export const Formula = memo(function Formula({ tex, display = false }: { tex: string; display?: boolean }) {
  const html = useMemo(() => ({ __html: renderLatex(tex, display) }), [tex, display])
  return <span className={display ? styles.display : styles.inline} dangerouslySetInnerHTML={html} />
})
