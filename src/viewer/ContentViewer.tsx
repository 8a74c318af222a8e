/*
 * Shows one target, be it a picture, a geometry figure, a mind map or a web page, in a floating
 * window. The target's kind decides twice: `titleOf` picks the title and `Body` the view.
 * `onClose` goes to the window and also to the views other than geometry, while `index` and
 * `startFull` concern the window alone.
 */
import { GeometryCard, HtmlPageCard, MindMapView } from '../rich/cards'
import { usePageFind } from '../rich/page/PageFindBox'
import { Busy } from '../ui/controls/Spinner'
import { FloatingWindow } from '../ui/floating/FloatingWindow'
import { ImageStage } from './ImageStage'
import type { ViewerTarget } from './target'
import { useViewerTools } from './viewerTools'
import styles from './ContentViewer.module.css'

type ContentViewerProps = {
  target: ViewerTarget
  /** Its place in the list of its host. */
  index?: number
  startFull?: boolean
  /** For pictures. */
  initialZoom?: number
  onClose: () => void
}

/**
 * `||` also skips an empty `alt` or `title`, so the window does not end up without a name.
 */
function titleOf(target: ViewerTarget): string {
  switch (target.kind) {
    case 'image':
      return target.alt || '图片查看'
    case 'mindmap':
      return '知识图谱'
    case 'geogebra':
      return '几何作图'
    default:
      return target.title || '网页'
  }
}

/** Whatever the pupil wants to look at in large, in a window above the page. */
export const ContentViewer = ({ target, initialZoom, ...place }: ContentViewerProps) => (
  <FloatingWindow {...place} title={titleOf(target)}>
    <div className={styles.body}>
      <Body target={target} initialZoom={initialZoom} onClose={place.onClose} />
    </div>
  </FloatingWindow>
)

type BodyProps = Pick<ContentViewerProps, 'target' | 'initialZoom' | 'onClose'>

/**
 * Map and page have components of their own because they call hooks, which must not sit in the
 * branches of a `switch`.
 */
function Body({ target, initialZoom, onClose }: BodyProps) {
  switch (target.kind) {
    case 'image':
      return <ImageStage src={target.src} alt={target.alt} initialZoom={initialZoom} onClose={onClose} />
    case 'geogebra':
      return <GeometryCard code={target.code} fill meanwhile={<Busy>GeoGebra 加载中…</Busy>} />
    case 'mindmap':
      return <MapBody {...target} onClose={onClose} />
    default:
      return <PageBody {...target} onClose={onClose} />
  }
}

/**
 * The props for one kind of target, without the tag that chose it. The spread in `Body` still
 * passes `kind` along at run time, so `map` below contains it.
 */
type Kind<K> = Omit<Extract<ViewerTarget, { kind: K }>, 'kind'> & { onClose: () => void }

function MapBody({ onClose, ...map }: Kind<'mindmap'>) {
  const find = usePageFind(map.code, '按知识点名字找（命中的节点会高亮）')
  const toolsLead = useViewerTools((tools) => tools.lead)
  return (
    <MindMapView
      fill
      meanwhile={<Busy>导图加载中…</Busy>}
      {...map}
      {...find}
      toolsLead={toolsLead}
      onClose={onClose}
    />
  )
}

/**
 * `find` is spread last here and would win over a prop of the same name; in `MapBody`, `toolsLead`
 * and `onClose` follow the spreads and win.
 */
function PageBody({ code, fileBase, onClose }: Kind<'html'>) {
  const find = usePageFind(code, '在这一页里找（命中处会高亮）')
  const toolsLead = useViewerTools((tools) => tools.lead)
  return (
    <HtmlPageCard
      fill
      meanwhile={<Busy>网页加载中…</Busy>}
      code={code}
      fileBase={fileBase}
      onClose={onClose}
      toolsLead={toolsLead}
      {...find}
    />
  )
}
