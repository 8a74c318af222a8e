import { searchable } from '../../../common/text/searchable'
import MindElixir, { type Topic } from 'mind-elixir'
import 'mind-elixir/style.css'
import type { FocusTarget } from '../focusTarget'
import type { MindNode } from '../outline'
import type { MindMapLayout } from './layout'
import { findNodeById, matchHeadingNode, matchSentenceNode, type NodeMatch } from './nodeMatch'
import { renderNodeMath, unrenderNodeMath } from './nodeMath'
import { freezeNodeLines, freezeNodeMarkup, holdWords } from './nodeText'
import { addSvgViewBox, spaceSvgGroups } from './svg'
import { mindMapTheme } from './theme'

const HIT = 'mm-hit'
const FOCUS = 'mm-focus'
const FOCUS_MIN_SCALE = 1
const READABLE_SCALE = 0.8
/** A map that is nearly as large as that may as well be seen whole. */
const WHOLE_SCALE = 0.65
const MIN_SCALE = 0.15
const MAX_SCALE = 2.5
const MAX_SCALE_FILLED = 4
const WHEEL_SPEED = 0.0015
/** After how many characters a node's text may wrap, widest first. */
const WRAPS = [15, 13, 11, 9]
const WRAP = '--topic-wrap'

export type FocusRecord = NodeMatch & { heading: string }
/** Where the lecture is on the map: the node, the scale, and how far the node is from the middle. */
type FocusReading = {
  record?: FocusRecord
  topic: string
  depth: number
  /** Only when the map was moved for it. */
  scale?: number
  off: number
}
const NO_FOCUS: FocusReading = { topic: '', depth: -1, scale: 0, off: -1 }

/** What the texts of nodes get from the page around them. */
const PICTURE_CSS =
  'foreignObject{overflow:visible}foreignObject>div{line-height:1.3125;text-wrap:pretty;overflow-wrap:break-word}'

/** The widget writes HTML, in which a fixed blank has a name that SVG doesn't know. */
const svgText = async (drawn: Blob) => (await drawn.text()).replaceAll('&nbsp;', '&#160;')

const middleOf = (element: Element) => {
  const { left, top, width, height } = element.getBoundingClientRect()
  return { x: left + width / 2, y: top + height / 2 }
}

/** One mind map on the screen: a thin layer over the widget, which is used for reading only. */
export class MindMapDrawing {
  readonly #stage: HTMLElement
  readonly #map: MindElixir
  #unseen: boolean
  #pressed: Element | undefined

  constructor(stage: HTMLDivElement, root: MindNode, layout: MindMapLayout, fill: boolean) {
    this.#stage = stage
    this.#map = new MindElixir({
      el: stage,
      direction: layout,
      editable: false,
      contextMenu: false,
      toolBar: false,
      keypress: false,
      allowUndo: false,
      scaleMin: MIN_SCALE,
      scaleMax: fill ? MAX_SCALE_FILLED : MAX_SCALE,
      handleWheel: (event) => {
        event.preventDefault()
        const scale = this.#map.scaleVal * Math.exp(-event.deltaY * WHEEL_SPEED)
        this.#map.scale(scale, { x: event.clientX, y: event.clientY })
      },
      theme: mindMapTheme,
    })
    // Formulas change the size of a node, so they must stand before the branches are drawn to it.
    const drawBranches = this.#map.linkDiv
    this.#map.linkDiv = (branch) => {
      this.#typeset()
      // The widget measures and draws in turn: hidden, a new line can't make it lay out the map again.
      stage.dataset.linking = ''
      drawBranches.call(this.#map, branch)
      delete stage.dataset.linking
    }
    try {
      const failure = this.#map.init({ nodeData: root })
      if (failure) throw failure
    } catch (error) {
      this.destroy()
      throw error
    }
    // Choosing a node would move the map under the pointer and take away the marks of search and lecture.
    this.#map.selectNode = () => {}
    this.#map.selection.destroy()
    Reflect.deleteProperty(this.#map, 'selection')
    if (this.#wrap()) this.#map.linkDiv()
    this.#overlook()
    // What was measured without its fonts, or in a tab that isn't shown, needs its branches drawn anew.
    this.#unseen = !stage.offsetWidth
    if (document.fonts?.status === 'loading')
      void document.fonts.ready.then(() => this.gone || this.#map.linkDiv())
  }

  /** The page may still hold a drawing for a moment when its successor already stands on the stage. */
  get gone(): boolean {
    return !this.#map.container
  }

  destroy(): void {
    this.#map.destroy()
  }

  /** Typesets the nodes that weren't yet: at first all, later those of a branch that was unfolded. */
  #typeset(): void {
    for (const text of this.#stage.querySelectorAll<HTMLElement>('me-tpc > .text:not([data-typeset])')) {
      text.dataset.typeset = ''
      renderNodeMath(text)
      if (text.closest('me-root')) holdWords(text)
    }
  }

  /** Lets the texts wrap where the whole map is seen largest on its stage; answers whether that has changed. */
  #wrap(): boolean {
    const { style, offsetWidth: width, offsetHeight: height } = this.#stage
    if (!width) return false
    const before = style.getPropertyValue(WRAP)
    const scales = WRAPS.map((wrap) => {
      style.setProperty(WRAP, `${wrap}em`)
      const { offsetWidth, offsetHeight } = this.#map.nodes
      return Math.min(width / offsetWidth, height / offsetHeight)
    })
    const chosen = `${WRAPS[scales.indexOf(Math.max(...scales))]}em`
    style.setProperty(WRAP, chosen)
    return chosen !== before
  }

  fit(): void {
    this.#map.scaleFit()
  }

  /** Shows the whole map, or of one that can't be read as a whole what the pupil pressed, else its middle. */
  #overlook(): void {
    this.fit()
    const middle = this.#pressed?.isConnected ? this.#pressed : this.#stage.querySelector('me-root')
    if (middle && this.#map.scaleVal < WHOLE_SCALE) this.#centre(middle, READABLE_SCALE)
  }

  /** After a change of size: what a lecture shows stays in the middle, else the whole map is seen. */
  settle(): void {
    if (this.#wrap() || this.#unseen) this.#map.linkDiv()
    this.#unseen = !this.#stage.offsetWidth
    this.#overlook()
    const focused = this.#stage.querySelector(`.${FOCUS}`)
    if (focused) this.#centre(focused)
  }

  /** Notes what the pupil is looking at. */
  press(topic: Element): void {
    this.#pressed = topic
  }

  zoom(factor: number): void {
    this.#map.scale(this.#map.scaleVal * factor)
  }

  #topics(): Topic[] {
    return [...this.#stage.querySelectorAll<Topic>('me-tpc')]
  }

  /** Marks the nodes that hold the term, shows the first, and answers how many there are. */
  find(term: string): number {
    const wanted = searchable(term.trim())
    const hits = this.#topics().filter((topic) => {
      const hit = wanted !== '' && searchable(topic.nodeObj.topic).includes(wanted)
      topic.classList.toggle(HIT, hit)
      return hit
    })
    if (hits[0]) this.#moveToMiddle(hits[0])
    return hits.length
  }

  /** Shows what the lecture is talking about. `last` is what was shown before, possibly on an earlier drawing. */
  focus(target: FocusTarget | null | undefined, last: FocusRecord | undefined): FocusReading {
    for (const topic of this.#stage.querySelectorAll(`.${FOCUS}`)) topic.classList.remove(FOCUS)
    const heading = target?.heading.trim()
    if (!target || !heading) return NO_FOCUS
    const tree = this.#map.nodeData
    const section = matchHeadingNode(tree, target.node) ?? matchHeadingNode(tree, heading)
    if (!section) return NO_FOCUS
    if (last?.heading !== heading) last = undefined

    const mentioned = matchSentenceNode(findNodeById(tree, section.id), target.sentence, last?.id)
    const found: NodeMatch = mentioned
      ? { ...mentioned, depth: mentioned.depth + section.depth }
      : // A sentence that names nothing keeps the map still.
        (target.sentence.trim() && last) || section
    const topic = this.#topics().find(({ nodeObj }) => nodeObj.id === found.id)
    // It may lie in a branch that the pupil has folded.
    if (!topic) return { ...NO_FOCUS, record: last }
    topic.classList.add(FOCUS)
    const moved = last?.id !== found.id
    if (moved) this.#centre(topic)
    return {
      record: { ...found, heading },
      topic: found.topic,
      depth: found.depth,
      scale: moved ? Math.round(this.#map.scaleVal * 1000) / 1000 : undefined,
      off: this.#distance(topic),
    }
  }

  #distance(topic: Element): number {
    const [from, to] = [middleOf(topic), middleOf(this.#map.container)]
    return Math.round(Math.hypot(to.x - from.x, to.y - from.y))
  }

  /** Brings a node to the middle, large enough to be read. */
  #centre(topic: Element, least = FOCUS_MIN_SCALE): void {
    const scale = Math.max(least, this.#map.scaleVal)
    if (Math.abs(scale - this.#map.scaleVal) > 0.01) this.#map.scale(scale, middleOf(topic))
    this.#moveToMiddle(topic)
  }

  #moveToMiddle(topic: Element): void {
    const [from, to] = [middleOf(topic), middleOf(this.#map.container)]
    this.#map.move(to.x - from.x, to.y - from.y)
  }

  /** The map as an SVG drawing, every line of a text by itself and formulas as their source. */
  async toSvg(): Promise<string> {
    let unfreeze = () => {}
    let drawn: Blob
    try {
      unrenderNodeMath(this.#stage)
      this.#map.linkDiv()
      unfreeze = freezeNodeLines(this.#stage)
      drawn = this.#map.exportSvg(true)
    } finally {
      unfreeze()
      for (const text of this.#stage.querySelectorAll('[data-typeset]')) text.removeAttribute('data-typeset')
      this.#map.linkDiv()
    }
    return addSvgViewBox(spaceSvgGroups(await svgText(drawn)))
  }

  /** The map just as it is seen, with typeset formulas. Only browsers can draw this, so it is for making pictures. */
  async toPictureSource(): Promise<string> {
    const { KATEX_CSS } = await import('../page/katex')
    const thaw = freezeNodeMarkup(this.#stage)
    try {
      const drawn = await svgText(this.#map.exportSvg(false, PICTURE_CSS + KATEX_CSS))
      // The widget writes HTML, where this element has no end; a picture needs one.
      return addSvgViewBox(drawn.replace(/<wbr[^>]*(?=>)/g, '$&/'))
    } finally {
      thaw()
    }
  }
}
