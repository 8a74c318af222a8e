import { Fragment, useMemo, type ComponentProps, type ReactNode } from 'react'
import type { ReciteParagraph } from '../../common/records/assignment'
import { sliceTokens, wholeLines, type Piece } from './pieces'
import styles from './ReciteText.module.css'

type ReciteTextProps = Omit<ComponentProps<'div'>, 'children'> & {
  paragraph: ReciteParagraph
  /** How it is cut; without them it is whole. */
  pieces?: readonly Piece[]
  children: (piece: Piece) => ReactNode
}

/** The text in large type, line by line. Its characters on the screen are those of the text, also between the lines. */
export function ReciteText({ paragraph, pieces, children, ...rest }: ReciteTextProps) {
  const { text, lineKinds } = paragraph
  const lines = useMemo(
    () =>
      wholeLines(text, lineKinds).map((line) => ({
        ...line,
        pieces: sliceTokens(pieces ?? [{ text }], line.s, line.e),
      })),
    [text, lineKinds, pieces],
  )
  return (
    <div {...rest} data-act="recite-text" className={styles.text}>
      {lines.map(({ i, kind, pieces }) => (
        <Fragment key={i}>
          {i > 0 && <span className={styles.break}>{'\n'}</span>}
          <p data-act={`recite-ln-${i}`} data-kind={kind}>
            {pieces.map((piece, at) => (
              <Fragment key={at}>{children(piece)}</Fragment>
            ))}
          </p>
        </Fragment>
      ))}
    </div>
  )
}
