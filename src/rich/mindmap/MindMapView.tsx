/*
 * Draws an outline as a mind map in a card with its tools. The text goes through `readOutline` and
 * `toMindNodes` to `useMindMap`, which gives back the drawing that search, focus, zoom and export
 * work on, or a problem that is shown in place of the map. A press on a node opens its assignment
 * or, without one, a bar to ask about the node or put it into the bag. Notes tell how keeping and
 * saving went.
 */
import { moduleName } from '../../window/navigation'
import { BUTTONS } from '../../../common/names'
import { memo, useMemo, useRef, useState, type MouseEvent, type ReactNode } from 'react'
import type { Topic } from 'mind-elixir'
import type { AskBagPlace } from '../../selection/askBag'
import { SelectionBar, type SelectionTarget } from '../../selection/SelectionBar'
import { plainMessage } from '../../bridge'
import { exportFileName } from '../../images/fileNames'
import { saveFile, saveNote, type SaveNote } from '../../images/saveFile'
import { Button, IconButton } from '../../ui/controls/Button'
import { Menu } from '../../ui/controls/Menu'
import { Note, Problem } from '../../ui/controls/Note'
import { Segmented } from '../../ui/controls/Segmented'
import { single } from '../../ui/controls/single'
import { useNote } from '../../ui/controls/useTimed'
import { CardHead, cardClass, FullscreenButton, LeaveButton } from '../CardHead'
import type { FocusTarget } from '../focusTarget'
import { countLeaves, countNodes, toMindNodes } from '../outline'
import type { MindMapDrawing } from './drawing'
import { loadMindMapLayout, mindMapHeight, MINDMAP_LAYOUTS, saveMindMapLayout } from './layout'
import { nodeName, pathTo } from './nodeMatch'
import { readOutline } from './readOutline'
import { svgToPngBlob } from './svg'
import { useFind, useFocus, useMindMap } from './useMindMap'
import styles from './MindMapView.module.css'

export type MindMapViewProps = {
  /** The outline as a model wrote it. */
  code: string
  /** Fills its place instead of taking a height of its own. */
  fill?: boolean
  onFullscreen?: (kind: 'mindmap', code: string, fileBase?: string) => void
  onClose?: () => void
  /** Keeps the map among the favourites. */
  onCollect?: (code: string) => Promise<unknown>
  /**
   * Begins the name of a saved file; if it is missing or empty, 思维导图 does.
   */
  fileBase?: string
  /** Takes a pressed node's text into the page's question drawer. */
  onAskNode?: (text: string) => void
  /** Where the nodes come from, for the ask bag. */
  bag?: Omit<AskBagPlace, 'focus'>
  /** With `onOpenAssignment`: a node that stands for an assignment opens it. */
  assignmentResolver?: (topic: string) => string | undefined
  onOpenAssignment?: (id: string) => void
  find?: string
  onFindResult?: (count: number) => void
  findSlot?: ReactNode
  toolsLead?: ReactNode
  toolsLeft?: boolean
  focus?: FocusTarget | null
  /** How the pupil gets another one. */
  again?: string
  /** Leaves the topics without 一、 and 1、. */
  noSeq?: boolean
}

interface Picked {
  node: SelectionTarget
  /** The homework that it stands under, on a map of several. */
  assignmentId?: string
  /**
   * The drawing that the node was pressed on. The bar is shown only while this is still the
   * current one, as the place in `node` was measured on it and means nothing on a map drawn anew.
   */
  on: MindMapDrawing
}

const COLLECTED = `${moduleName('kb')} · ${BUTTONS.collected}`

/** How far a press may wander and still be a click. */
const CLICK_SLACK = 6

/**
 * With `memo`, a render of the parent goes on to the card only if some prop is another value than
 * before; a callback or slot built anew each time undoes that.
 */
export const MindMapView = memo(function MindMapView(props: MindMapViewProps) {
  const {
    code,
    fill = false,
    fileBase,
    onFullscreen,
    onClose,
    onCollect,
    find = '',
    noSeq = false,
    again = '可以再问一次',
  } = props
  // Passed as a function, not called, so the stored layout is read only when the card is mounted.
  const [layout, setLayout] = useState(loadMindMapLayout)
  const [exporting, setExporting] = useState(false)
  const [note, showNote] = useNote<SaveNote>()
  const [picked, setPicked] = useState<Picked>()
  // Where the pointer last went down, for `click` to compare. A ref, as nothing drawn depends on
  // it; the stage fills it in the capture phase, before a handler further in could stop the event.
  const press = useRef({ x: 0, y: 0 })

  const outline = useMemo(() => readOutline(code), [code])
  const { tree, dropped } = outline
  // Memoised, so that a render for a note or a picked node hands `useMindMap` the same object; it
  // changes only with the outline or `noSeq`.
  const root = useMemo(() => tree && toMindNodes(tree, undefined, 0, -1, noSeq), [tree, noSeq])
  // A problem from the hook goes before that of the outline, which fills in only when the hook
  // gives none.
  const { stage, drawing, problem = outline.problem } = useMindMap(root, layout, fill)
  // The ref for the card's section. Its `data-focus` attributes are constant empty strings in the
  // JSX, and React sets only attributes whose prop has changed, so values written to the element
  // last through later renders.
  const card = useFocus(drawing, props.focus)
  useFind(drawing, find, props.onFindResult)

  const click = (event: MouseEvent) => {
    const { clientX: x, clientY: y } = event
    // The larger of the two distances counts: 6 across and 6 down is still a click, 7 across is a
    // drag. A drag leaves an open bar as it is.
    if (Math.max(Math.abs(x - press.current.x), Math.abs(y - press.current.y)) > CLICK_SLACK) return
    // The target may be something inside the node, such as a part of a formula.
    const topic = (event.target as Element).closest<Topic>('me-tpc')
    const text = topic?.nodeObj.topic.trim()
    if (!topic || !text || !drawing || !root) return setPicked(undefined)
    // The resolver gets the topic as drawn, with its number: 二、热机, unless `noSeq` is set. A match
    // ends here, so no bar opens for such a node.
    const assignment = props.onOpenAssignment && props.assignmentResolver?.(text)
    if (assignment) return props.onOpenAssignment?.(assignment)
    drawing.press(topic)
    const { left, width, top } = topic.getBoundingClientRect()
    // The bar is placed by the middle of the node's upper edge: left 100 and width 80 give x =
    // 140. The homework is the first that the resolver finds along the path, so 影响 below 12/24 近代史
    // gets that day's; an `assignmentId` in `bag` itself goes before it.
    setPicked({
      node: { text: nodeName(root, topic.nodeObj), x: left + width / 2, y: top },
      assignmentId: pathTo(root, topic.nodeObj.id)
        .map((node) => props.assignmentResolver?.(node.topic.trim()))
        .find(Boolean),
      on: drawing,
    })
  }

  const collect = async (keep: (code: string) => Promise<unknown>) => {
    try {
      await keep(code)
      showNote({ tone: 'right', text: `已收藏到「${COLLECTED}」` })
    } catch (error) {
      showNote({ tone: 'wrong', text: `没收藏成：${plainMessage(error)}` })
    }
  }

  // The two formats have different sources: the picture source holds typeset formulas and is
  // turned into a PNG, while the SVG file keeps formulas as their LaTeX text.
  const save = async (format: 'png' | 'svg') => {
    if (!drawing || exporting) return
    setExporting(true)
    try {
      const data =
        format === 'png'
          ? await svgToPngBlob(await drawing.toPictureSource())
          : new Blob([await drawing.toSvg()], { type: 'image/svg+xml' })
      // Caught below, so an empty result is told as a failure and never reaches `saveFile`.
      if (!data.size) throw new Error('导出的内容是空的')
      showNote(saveNote(await saveFile(exportFileName(fileBase || '思维导图', format), data)))
    } catch (error) {
      showNote({ tone: 'wrong', text: `导出失败：${plainMessage(error)}` })
    } finally {
      // Needed after a failure too: otherwise the button would stay busy and the check at the top
      // would refuse each further export.
      setExporting(false)
    }
  }

  // Either the problem or the stage is drawn, never both. The stage gets its height from the
  // number of leaves; with `fill`, or without a tree, none is set here.
  return (
    <section
      ref={card}
      className={cardClass(fill)}
      data-code-head={code.trim().split('\n')[0]!.slice(0, 40)}
      data-nodes={tree ? countNodes(tree) : ''}
      data-focus=""
      data-focus-depth=""
      data-focus-scale=""
      data-focus-off=""
    >
      <CardHead findSlot={props.findSlot} toolsLead={props.toolsLead} toolsLeft={props.toolsLeft}>
        <Segmented
          size="s"
          label="切换导图布局"
          value={String(layout)}
          choices={MINDMAP_LAYOUTS.map(({ value, icon, name }) => ({
            value: String(value),
            label: icon,
            name,
            title: `${name}（点一下立刻换布局，之后所有导图都用它）`,
          }))}
          onValue={(value) => {
            // The control works with strings, so layout 1 comes back as '1'. It is looked up in
            // the same list that the choices were made from, which is why the result can't be
            // missing.
            const chosen = MINDMAP_LAYOUTS.find((one) => String(one.value) === value)!.value
            setLayout(chosen)
            // The state changes only this map; the stored value is what cards mounted later begin
            // with.
            saveMindMapLayout(chosen)
          }}
        />
        <div className={styles.zoom}>
          <IconButton size="s" label="放大" disabled={!drawing} onClick={() => drawing?.zoom(1.25)}>
            ＋
          </IconButton>
          <IconButton size="s" label="缩小" disabled={!drawing} onClick={() => drawing?.zoom(0.8)}>
            －
          </IconButton>
          <IconButton size="s" label="适应窗口" disabled={!drawing} onClick={() => drawing?.fit()}>
            ⤢
          </IconButton>
        </div>
        <Menu
          label="下载导图"
          align="end"
          items={[
            {
              label: 'PNG 图片',
              hint: '到处都能看，方便发给老师、家长',
              'data-act': 'mindmap-png',
              // `save` turns its failures into a note itself, so its promise can be dropped.
              onPick: () => void save('png'),
            },
            {
              label: 'SVG 矢量图',
              hint: '放多大都不模糊，可插进 Word / PPT',
              'data-act': 'mindmap-svg',
              onPick: () => void save('svg'),
            },
          ]}
        >
          {(trigger) => (
            <Button
              {...trigger}
              size="s"
              busy={exporting}
              disabled={!drawing}
              data-act="mindmap-download"
              title="把这张导图存成文件，随时能看、能打印"
            >
              {exporting ? '导出中…' : '⬇ 下载'}
            </Button>
          )}
        </Menu>
        {onFullscreen && (
          <FullscreenButton
            data-act="mindmap-fullscreen"
            onClick={() => onFullscreen('mindmap', code, fileBase)}
          />
        )}
        {onCollect && (
          <Button
            size="s"
            data-act="mindmap-fav"
            title={`收藏这张导图到「${COLLECTED}」`}
            onClick={single(() => void collect(onCollect))}
          >
            {BUTTONS.collect}
          </Button>
        )}
        {onClose && <LeaveButton onClick={onClose} />}
      </CardHead>
      {dropped > 0 && (
        <Note data-act="mindmap-trimmed" data-trimmed={dropped}>
          {`这次模型写着写着开始重复同一句话，已自动删掉 ${dropped} 个凑数节点。前面的内容不受影响，想看完整版${again}。`}
        </Note>
      )}
      <div className={styles.place}>
        {problem ? (
          <Problem data-act="mindmap-error" className={styles.problem}>
            导图渲染失败：{problem}
            <br />
            {again}。
          </Problem>
        ) : (
          <div
            ref={stage}
            className={styles.stage}
            style={fill || !tree ? undefined : { height: mindMapHeight(countLeaves(tree)) }}
            data-layout={MINDMAP_LAYOUTS.find(({ value }) => value === layout)!.name}
            title="按住拖动可平移 · 滚轮缩放 · 也可用上方按钮"
            onPointerDownCapture={({ clientX: x, clientY: y }) => (press.current = { x, y })}
            onClick={click}
          />
        )}
        {note && (
          <Note tone={note.tone} title={note.text} className={styles.note}>
            {note.text}
          </Note>
        )}
      </div>
      {picked && picked.on === drawing && (
        <SelectionBar
          target={picked.node}
          onAsk={props.onAskNode}
          bag={props.bag && { assignmentId: picked.assignmentId, ...props.bag, focus: picked.node.text }}
          onClose={() => setPicked(undefined)}
        />
      )}
    </section>
  )
})
