import { Check, Pencil } from 'lucide-react'
import { useEffect, useEffectEvent, useMemo, useRef, useState, type ReactNode } from 'react'
import { useStore } from 'zustand'
import type { ReciteParagraph } from '../../common/records/assignment'
import { Formula } from '../rich/Formula'
import { splitMath } from '../formulas/math'
import { MathText } from '../rich/MathText'
import { Button } from '../ui/controls/Button'
import { Note } from '../ui/controls/Note'
import { single } from '../ui/controls/single'
import { clauseSpans, type Span } from './clauses'
import { editorPieces } from './pieces'
import type { Recitation } from './Recitation'
import { ReciteText } from './ReciteText'
import { MATH_MARK, selectionIn } from './textOffset'
import styles from './Workbench.module.css'

const MARKED = '改完了'

const CORE_SELECTION_MAX = 12

type WordProps = { recitation: Recitation; paragraph: ReciteParagraph }

/** The way to change the core words, and how many there are unless something else is to be said. */
export function WordBar({ recitation, paragraph, children }: WordProps & { children?: ReactNode }) {
  const marking = useStore(recitation.state, (state) => state.marking)
  const by = useStore(recitation.state, ({ script }) => script.by)
  const { text, tokens } = paragraph
  const clauses = useMemo(() => clauseSpans(text).length, [text])
  const words = tokens.filter(({ on }) => on !== false).length
  return (
    <div className={styles.words}>
      <Button
        size="s"
        look={marking ? 'main' : 'quiet'}
        icon={marking ? <Check aria-hidden /> : <Pencil aria-hidden />}
        data-act="recite-words-toggle"
        onClick={single(() => recitation.markWords(!marking))}
      >
        {marking ? MARKED : '改核心词'}
      </Button>
      {children || (
        <span>
          {`这一段共 ${words} 个核心词 · ${clauses} 个断句`}
          {by === 'local' && ' · 词是自动挑的，可以自己改'}
        </span>
      )}
    </div>
  )
}

/** The whole text with its core words in boxes: a press strikes one out, and selected text becomes a new one. */
export function WordMarker({ recitation, paragraph }: WordProps) {
  const { text, tokens } = paragraph
  const box = useRef<HTMLDivElement>(null)
  const [selected, setSelected] = useState<Span | null>(null)
  const pieces = useMemo(() => editorPieces(text, tokens), [text, tokens])
  const select = () => setSelected(box.current && selectionIn(box.current, text, getSelection()))
  const [touched, setTouched] = useState(false)
  const follow = useEffectEvent(select)
  useEffect(() => {
    if (!touched) return
    // A mouse says when it is done; the handles of a touch screen don't.
    const changed = () => follow()
    document.addEventListener('selectionchange', changed)
    return () => document.removeEventListener('selectionchange', changed)
  }, [touched])
  const add = (place: Span) => {
    recitation.addWord(place)
    getSelection()?.removeAllRanges()
    setSelected(null)
  }
  return (
    <div className={styles.page}>
      <p className={styles.hint}>
        点虚线框里的词＝标记删除（再点一下撤销）；选中一段字可以设成新的核心词。改完点「{MARKED}」。
      </p>
      <WordBar recitation={recitation} paragraph={paragraph}>
        {selected && <Chosen text={text.slice(selected.s, selected.e)} onAdd={() => add(selected)} />}
      </WordBar>
      <div className={styles.scroll}>
        <ReciteText
          ref={box}
          paragraph={paragraph}
          pieces={pieces}
          onPointerDown={({ pointerType }) => setTouched(pointerType === 'touch')}
          onMouseDown={({ detail }) => {
            // Else a press on selected text would still find it selected when it is released.
            if (detail < 2) getSelection()?.removeAllRanges()
          }}
          onMouseUp={select}
        >
          {({ text, core }) =>
            core === undefined ? (
              <Source text={text} />
            ) : (
              <Word
                text={text}
                index={core.index}
                on={tokens[core.index]!.on !== false}
                onValue={(on) => recitation.toggleWords(core, on)}
              />
            )
          }
        </ReciteText>
      </div>
    </div>
  )
}

const Chosen = ({ text, onAdd }: { text: string; onAdd: () => void }) =>
  Array.from(text).length > CORE_SELECTION_MAX ? (
    <Note>核心词最多 {CORE_SELECTION_MAX} 个字，少选几个</Note>
  ) : (
    <>
      <span role="status">
        选中「
        <MathText text={text} />」
      </span>
      <Button look="main" size="s" data-act="recite-sel-add" onClick={onAdd}>
        设为核心词
      </Button>
    </>
  )

type BoxedWordProps = { text: string; index: number; on: boolean; onValue: (on: boolean) => void }

/** No real button, whose text can't be selected together with its neighbours. */
function Word({ text, index, on, onValue }: BoxedWordProps) {
  return (
    <span
      role="button"
      tabIndex={0}
      aria-pressed={on}
      data-act={`recite-core-${index}`}
      title={on ? '点一下标记删除（不再遮这个词）' : '点一下撤销删除'}
      className={styles.word}
      onClick={single(() => {
        // It may have been the end of a selection.
        if (getSelection()?.isCollapsed !== false) onValue(!on)
      })}
      onKeyDown={(event) => {
        if (event.key !== 'Enter' && event.key !== ' ') return
        event.preventDefault()
        if (!event.repeat) onValue(!on)
      }}
    >
      <Source text={text} />
    </span>
  )
}

/** Text with its formulas typeset; their source is there too, unseen, for the offsets of a selection. */
const Source = ({ text }: { text: string }) =>
  splitMath(text).map(({ math, text, display }, at) => {
    if (!math) return text
    const dollars = display ? '$$' : '$'
    return (
      <span key={at}>
        <span {...{ [MATH_MARK]: '' }}>
          <Formula tex={text} display={display} />
        </span>
        <span hidden>{dollars + text + dollars}</span>
      </span>
    )
  })
