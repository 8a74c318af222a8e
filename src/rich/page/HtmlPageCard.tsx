import { memo, useLayoutEffect, useMemo, useRef, useState, type ReactNode } from 'react'
import { firstElement, replaceClosed } from '../../../common/text/markup'
import { canUse } from '../../bridge'
import { exportFileName } from '../../images/fileNames'
import { saveFile, saveNote, savePdf, type SaveNote } from '../../images/saveFile'
import { Button } from '../../ui/controls/Button'
import { cx } from '../../ui/controls/cx'
import { Empty } from '../../ui/controls/Empty'
import { Menu } from '../../ui/controls/Menu'
import { Note, Problem } from '../../ui/controls/Note'
import { useNote } from '../../ui/controls/useTimed'
import { CardHead, cardClass, FullscreenButton, LeaveButton } from '../CardHead'
import { usePlace } from './places'
import { printDocument } from './printDocument'
import { buildPreviewDoc } from './sandbox'
import { useFrame, type FrameTasks } from './useFrame'
import styles from './HtmlPageCard.module.css'

export type HtmlPageCardProps = FrameTasks & {
  /** Fills its place instead of taking the height of its page. */
  fill?: boolean
  /** One of many, which runs only when the pupil comes to it. */
  modest?: boolean
  /** What exported files are called. */
  fileBase?: string
  onClose?: () => void
  onFullscreen?: (kind: 'html', code: string, fileBase?: string) => void
  findSlot?: ReactNode
  toolsLead?: ReactNode
}

/** The page's main heading, which tells cards apart. */
function headingOf(code: string): string {
  for (const name of ['h1', 'title', 'h2']) {
    const heading = firstElement(code, name)
    if (heading !== undefined)
      return replaceClosed(heading, '>', /<[^>]*>/g, '')
        .trim()
        .slice(0, 40)
  }
  return ''
}

const isPractice = (page: string) => /<\/head><body data-practice-doc=/.test(page)

/** A page that a model wrote, in a frame that reaches nothing outside itself. */
export const HtmlPageCard = memo(function HtmlPageCard(props: HtmlPageCardProps) {
  const { code, fill = false, modest = false, fileBase, onFullscreen, onClose } = props
  const card = useRef<HTMLElement>(null)
  const place = usePlace(card, !modest)
  const runs = place.state === 'run'
  const page = useMemo(() => (runs ? buildPreviewDoc(code) : ''), [runs, code])
  const { frame, alive, print, height, located, problem, loaded } = useFrame(props, runs, place.use)
  // A frame that shows one page after another would fill the window's history with them.
  const key = `${alive.tries}:${code}`
  // Only there has the page a window whose height isn't its own.
  const shown = fill ? page.replace('<html', '<html data-fills') : page
  useLayoutEffect(() => {
    // Many a page measures itself as it begins: it would have no width yet if its frame weren't laid out before.
    frame.current?.getBoundingClientRect()
    frame.current?.setAttribute('srcdoc', shown)
  }, [frame, key, shown])
  const [exporting, setExporting] = useState<'pdf' | 'html'>()
  const [note, showNote] = useNote<SaveNote>()

  const save = async (format: 'pdf' | 'html') => {
    if (exporting) return
    setExporting(format)
    const name = (extension: string) => exportFileName(fileBase || '作后检查', extension)
    const source = page || buildPreviewDoc(code)
    const result =
      format === 'pdf' && canUse('exportPdf')
        ? await savePdf(name('pdf'), async () => {
            // A workbench hides on the screen what belongs on paper.
            const shown = isPractice(source) ? undefined : await print()
            return shown ?? printDocument(source)
          })
        : await saveFile(name('html'), new Blob([source], { type: 'text/html;charset=utf-8' }))
    showNote(saveNote(result))
    setExporting(undefined)
  }

  return (
    <section
      ref={card}
      className={cardClass(fill)}
      data-code-head={headingOf(code)}
      data-code-len={code.length}
      data-locate={located.n}
      data-locate-level={located.level}
      data-locate-top={located.top ?? -1}
    >
      <CardHead findSlot={props.findSlot} toolsLead={props.toolsLead}>
        <Menu
          label="下载这一页"
          align="end"
          items={[
            {
              label: 'PDF 文件',
              hint: '排版固定，A4 直接打印',
              'data-act': 'html-pdf',
              onPick: () => void save('pdf'),
            },
            {
              label: 'HTML 网页文件',
              hint: '可在浏览器里打开，自己再调打印设置',
              'data-act': 'html-file',
              onPick: () => void save('html'),
            },
          ]}
        >
          {(trigger) => (
            <Button
              {...trigger}
              size="s"
              busy={Boolean(exporting)}
              data-act="html-download"
              title="把这一页存成文件，可直接打印"
            >
              {exporting === 'pdf' ? '生成 PDF…' : exporting ? '导出中…' : '⬇ 下载'}
            </Button>
          )}
        </Menu>
        {onFullscreen && (
          <FullscreenButton data-act="html-fullscreen" onClick={() => onFullscreen('html', code, fileBase)} />
        )}
        {onClose && <LeaveButton onClick={onClose} />}
      </CardHead>
      {note && (
        <Note tone={note.tone} title={note.text}>
          {note.text}
        </Note>
      )}
      {problem && (
        <Problem data-act="html-frame-error" title={problem}>
          这个网页里有代码错误，有些功能可能点不动——可以再问一次让它重新生成。<em>{problem}</em>
        </Problem>
      )}
      {alive.lost ? (
        <Empty
          data-act="html-frame-lost"
          title="这个网页没有反应了"
          text="它卡住了，先帮你停了下来。可以重新打开；还是不行的话，再问一次让它重新生成。"
        >
          <Button look="main" data-act="html-frame-again" onClick={alive.again}>
            重新打开
          </Button>
        </Empty>
      ) : !runs ? (
        <div className={styles.closed} style={{ height }}>
          {place.state === 'full' && (
            <Empty
              data-act="html-frame-closed"
              title="这个网页还没有打开"
              text="同时打开的网页太多，电脑会变慢。想看这一个，点一下就好。"
              art={null}
            >
              <Button look="main" data-act="html-frame-open" onClick={place.open}>
                打开网页
              </Button>
            </Empty>
          )}
        </div>
      ) : (
        <iframe
          key={key}
          ref={frame}
          title="HTML 预览"
          className={cx(styles.frame, fill && styles.fill)}
          style={fill ? undefined : { height }}
          sandbox="allow-scripts"
          // Nothing is heard from a page that is out of sight.
          allow="media-playback-while-not-visible 'none'"
          onLoad={loaded}
        />
      )}
    </section>
  )
})
