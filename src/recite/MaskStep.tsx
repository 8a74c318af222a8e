/*
 * Draws the practice step in which parts of a paragraph are covered, beside a rail for choosing
 * how much is hidden. The choice goes out through `recitation.chooseMask`, and the mode comes back
 * from the run's store, from which the hint, the pieces and the kind of cover all follow. Holding
 * a cover calls `peek` on the run and letting go calls `endPeek`; the cover opens only because the
 * store's `peeking` number equals its own. While `marking` is set, the word marker takes the place
 * of the text, but the rail stays.
 */
import { BookOpen } from 'lucide-react'
import { useMemo } from 'react'
import { useStore } from 'zustand'
import type { ReciteParagraph } from '../../common/records/assignment'
import { MathText } from '../rich/MathText'
import { Button } from '../ui/controls/Button'
import { ChoiceCards } from '../ui/controls/ChoiceCards'
import { cx } from '../ui/controls/cx'
import { followPointer } from '../ui/layers/followPointer'
import type { MaskMode } from './clauses'
import { maskedPieces, type Piece } from './pieces'
import type { PracticeRun } from './PracticeRun'
import type { Recitation } from './Recitation'
import { ReciteText } from './ReciteText'
import { WordBar, WordMarker } from './WordMarker'
import styles from './Workbench.module.css'

/**
 * `peeks` false makes the covers ignore presses altogether. `picture` is drawn one cell per sign,
 * so 101101 gives six cells with the second and fifth left open.
 */
type Mask = { key: MaskMode; label: string; hint: string; peeks: boolean; picture: string }

/** The pictures show a stretch of text, 1 where it is covered. */
const MASK_MODES: readonly Mask[] = [
  {
    key: 'word',
    label: '遮词',
    hint: '每个断句只露一个核心词，其余盖住；按住灰块能看一眼，松手立刻盖回',
    peeks: true,
    picture: '101101',
  },
  {
    key: 'odd',
    label: '遮奇',
    hint: '按断句交替：盖住第 1、3、5…个断句，留下偶数断句当地标',
    peeks: true,
    picture: '110011',
  },
  {
    key: 'even',
    label: '遮偶',
    hint: '按断句交替：盖住第 2、4、6…个断句，留下奇数断句当地标',
    peeks: true,
    picture: '001100',
  },
  { key: 'all', label: '全遮', hint: '整段都盖住，一次都不给看', peeks: false, picture: '111111' },
]

type MaskStepProps = { recitation: Recitation; paragraph: ReciteParagraph }

/** The text under a mask that leaves less and less of it, with a look at what doesn't come to mind. */
export function MaskStep({ recitation, paragraph }: MaskStepProps) {
  const { run } = recitation
  const marking = useStore(recitation.state, (state) => state.marking)
  const mode = useStore(run.state, (state) => state.mode)
  // The assertion holds only while MASK_MODES has an entry for each MaskMode; a mode without one
  // would throw here on render.
  const { hint, peeks } = MASK_MODES.find(({ key }) => key === mode)!
  const { text, tokens } = paragraph
  // Neither store selector above reads `peeking`, so holding a cover doesn't render this component
  // again or cut the text anew.
  const pieces = useMemo(() => maskedPieces(text, tokens, mode), [text, tokens, mode])
  return (
    <>
      {marking ? (
        <WordMarker recitation={recitation} paragraph={paragraph} />
      ) : (
        <div className={styles.page}>
          <p className={styles.hint}>
            <span>{hint}</span>
            {mode !== 'word' && peeks && <span>按住灰块能看一眼，松手立刻盖回去。</span>}
          </p>
          {mode === 'word' && <WordBar recitation={recitation} paragraph={paragraph} />}
          <div className={styles.scroll}>
            <ReciteText
              paragraph={paragraph}
              pieces={pieces}
              onContextMenu={(event) => event.preventDefault()}
            >
              {(piece) =>
                piece.cover === undefined ? (
                  <Shown piece={piece} />
                ) : (
                  <Cover
                    run={run}
                    cover={piece.cover}
                    text={piece.text}
                    act={mode === 'word' ? 'recite-hide-token' : 'recite-hide-line'}
                    peeks={peeks}
                  />
                )
              }
            </ReciteText>
          </div>
        </div>
      )}
      <aside className={styles.rail}>
        <h3>遮罩</h3>
        <ChoiceCards
          label="遮罩"
          className={styles.masks}
          value={mode}
          onValue={(key) => recitation.chooseMask(key)}
          choices={MASK_MODES.map(({ key, label, hint, picture }) => ({
            value: key,
            label,
            title: hint,
            'data-act': `recite-mask-${key}`,
            more: <Picture of={picture} />,
          }))}
        />
        <Button
          wide
          size="l"
          icon={<BookOpen aria-hidden />}
          data-act="recite-back-read"
          title="回到这一步的开头，再看一遍全文"
          onClick={() => recitation.readAgain()}
        >
          回到朗读
        </Button>
      </aside>
    </>
  )
}

const Picture = ({ of }: { of: string }) => (
  <i aria-hidden className={styles.picture}>
    {[...of].map((sign, at) => (
      <i key={at} data-covered={sign === '1'} />
    ))}
  </i>
)

/**
 * Compared with undefined and not by truthiness, so a `core` of 0 would still be marked as a core
 * word.
 */
const Shown = ({ piece: { text, core } }: { piece: Piece }) =>
  core === undefined ? (
    <MathText text={text} />
  ) : (
    <span data-act="recite-core-word" className={styles.core}>
      <MathText text={text} />
    </span>
  )

/**
 * `cover` is the number by which the run knows what is held, so two covers sharing one would open
 * together.
 */
type CoverProps = { run: PracticeRun; cover: number; text: string; act: string; peeks: boolean }

/** Shows what lies below while it is held down. */
function Cover({ run, cover, text, act, peeks }: CoverProps) {
  // The selector answers a boolean, so a press renders just the covers whose answer changes. Cover
  // 0 is fine too, because nothing held is null and not 0.
  const open = useStore(run.state, ({ peeking }) => peeking === cover)
  return (
    <span
      data-act={act}
      data-open={open ? '1' : '0'}
      aria-hidden={!open}
      className={cx(styles.cover, peeks && styles.peeks, open && styles.open)}
      onPointerDown={(press) => {
        // Under the full mask this returns before the run hears of it, so no look is counted.
        // Presses of other mouse buttons are dropped as well.
        if (!peeks || press.button !== 0) return
        // A paused run ignores this, and `endPeek` then finds nothing held and returns, so the
        // pair needs no check here.
        run.peek(cover)
        // Moving does nothing; only the end matters. Held for 800 ms and ended by pointerup, the
        // look adds 1 to `peeks` and about 800 to `peekMs`. Any other ending closes the cover and
        // adds neither.
        followPointer(
          press,
          () => {},
          // Else the finger has scrolled.
          ({ type }) => run.endPeek(type === 'pointerup'),
        )
      }}
    >
      <MathText text={text} />
    </span>
  )
}
