/*
 * Draws the text of a page as paragraphs, each with a button that passes its index to `onRead`. It
 * keeps no state: the window owns the page and the reading, and the index comes back as `readFrom`
 * to mark the paragraph.
 */
import { useMemo } from 'react'
import { MarkdownBody } from '../../rich/MarkdownBody'
import { withoutLooseEnds } from '../../rich/looseEnds'
import { Button } from '../../ui/controls/Button'
import { Note } from '../../ui/controls/Note'
import { Busy } from '../../ui/controls/Spinner'
import type { MasterPageState } from './MasterStudy'
import { splitParagraphs } from './paragraphs'
import styles from './WrongMasterWindow.module.css'

type MasterTextProps = {
  state: MasterPageState
  /** The paragraph at which the reading began. */
  readFrom: number | undefined
  onRead: (from: number) => void
}

/** A page of explanations, which can be read aloud from any paragraph on. */
export function MasterText({ state: { text, running, stopped }, readFrom, onRead }: MasterTextProps) {
  // Text that still grows goes through `withoutLooseEnds` before it is split; once `running` is
  // false the full text is split. The memo spares a new split when just `readFrom` changes.
  const paragraphs = useMemo(() => splitParagraphs(running ? withoutLooseEnds(text) : text), [text, running])
  return (
    <>
      {running && !text && <Busy data-act="wm-wait">正在讲，稍等一下…</Busy>}
      {paragraphs.map((paragraph, at) => (
        <div key={at} data-act="wm-para" data-on={at === readFrom ? '1' : '0'} className={styles.paragraph}>
          <MarkdownBody text={paragraph} />
          <Button
            look="plain"
            size="s"
            data-act="wm-para-read"
            title="从这里开始往下念"
            className={styles.readHere}
            onClick={() => onRead(at)}
          >
            🔊 从此处朗读
          </Button>
        </div>
      ))}
      {stopped && text && <Note data-act="wm-stopped">（已停止，上面是已经讲出来的部分）</Note>}
    </>
  )
}
