import { openBoard } from '../board/openBoard'
import { assignmentExportBase } from '../images/fileNames'
import { MindMapView } from '../rich/cards'
import { usePageFind } from '../rich/page/PageFindBox'
import { Busy } from '../ui/controls/Spinner'
import { openViewer } from '../viewer/open'
import { collectMap } from '../window/favorites'
import type { Shown } from './shown'

type KnowledgeMapProps = {
  shown: Shown & { code: string }
  /** For the ask bag. */
  bagSubject: string
  /** It is one of the favourites already. */
  favorite: boolean
  /** The homework that a node stands for. */
  resolve?: (topic: string) => string | undefined
  onAsk: (text: string) => void
}

/** The map that the room is about, with everything that can be done with it. */
export function KnowledgeMap({ shown, bagSubject, favorite, resolve, onAsk }: KnowledgeMapProps) {
  const { code, name, file } = shown
  const find = usePageFind(code, '搜知识点')
  const fileBase = assignmentExportBase(file)
  const enlarge = () => {
    const close = openViewer({
      kind: 'mindmap',
      code,
      fileBase,
      noSeq: true,
      assignmentResolver: resolve,
      onOpenAssignment: (id) => {
        // The board would open behind it.
        close()
        void openBoard(id)
      },
    })
  }
  return (
    <MindMapView
      {...find}
      code={code}
      fill
      noSeq
      toolsLeft
      meanwhile={<Busy>导图加载中…</Busy>}
      fileBase={fileBase}
      onFullscreen={enlarge}
      onCollect={favorite ? undefined : () => collectMap(code, name)}
      assignmentResolver={resolve}
      onOpenAssignment={(id) => void openBoard(id)}
      bag={{ subject: bagSubject, source: '盘一盘' }}
      onAskNode={onAsk}
    />
  )
}
