import { memo, useMemo, type ComponentType, type ReactNode } from 'react'
import { canUse } from '../bridge'
import { ErrorBoundary } from '../ui/errors/ErrorBoundary'
import { collectMap } from '../window/favorites'
import { autoBoldFigures } from './boldFigures'
import { GeometryCard, HtmlPageCard, MindMapView } from './cards'
import { GeneratingCard } from './GeneratingCard'
import { autoWrapLatex } from '../formulas/math'
import { CodeBlock, MarkdownBody } from './MarkdownBody'
import { withoutLooseEnds } from './looseEnds'
import { splitBlocks, type FenceRoute } from './replyBlocks'
import styles from './RichReply.module.css'

/** Opens a card in the full-screen viewer; maps and pages bring the name that their files get. */
type OnFullscreen = (kind: 'mindmap' | 'html' | 'geogebra', code: string, fileBase?: string) => void

const collect = (outline: string) => collectMap(outline)

interface CardProps {
  code: string
  onFullscreen?: OnFullscreen
  /** Shown until the card is ready. */
  meanwhile: ReactNode
}

type CardRoute = Exclude<FenceRoute, 'other'>

/** What each kind of block is called and shown as. */
const CARDS: Readonly<Record<CardRoute, { label: string; Card: ComponentType<CardProps> }>> = {
  markmap: {
    label: '知识结构图',
    Card: (card) => <MindMapView {...card} onCollect={canUse('addFavorite') ? collect : undefined} />,
  },
  html: { label: '网页', Card: (card) => <HtmlPageCard {...card} modest /> },
  geogebra: { label: '几何作图', Card: GeometryCard },
}

type RichCardProps = Omit<CardProps, 'meanwhile'> & { route: CardRoute }

const RichCard = memo(function RichCard({ route, ...card }: RichCardProps) {
  const { label, Card } = CARDS[route]
  return <Card {...card} meanwhile={<GeneratingCard label={label} />} />
})

interface TextProps {
  text: string
  /** More of this text is still to come. */
  growing: boolean
  emphasize: boolean
}

const ReplyText = memo(function ReplyText({ text, growing, emphasize }: TextProps) {
  const shown = growing ? withoutLooseEnds(text) : text
  return <MarkdownBody text={emphasize ? autoBoldFigures(autoWrapLatex(shown)) : shown} />
})

interface RichReplyProps {
  text: string
  /** The reply is still being written. */
  pending?: boolean
  /** Sets figures and the key words of reports in bold. */
  emphasize?: boolean
  onFullscreen?: OnFullscreen
}

/** A model's reply: running text with formulas, and its mind maps, pages and drawings as cards. */
export const RichReply = memo(function RichReply(props: RichReplyProps) {
  const { text, pending = false, emphasize = false, onFullscreen } = props
  const blocks = useMemo(() => splitBlocks(text), [text])
  return (
    <div className={styles.reply}>
      {blocks.map((block, index) => {
        if (block.type === 'md') {
          const growing = pending && index === blocks.length - 1
          return <ReplyText key={index} text={block.text} growing={growing} emphasize={emphasize} />
        }
        const { route, code, closed } = block
        if (route === 'other') return <CodeBlock key={index} code={code} />
        if (!closed) return <GeneratingCard key={index} label={CARDS[route].label} done={!pending} />
        return (
          <ErrorBoundary key={index} where={CARDS[route].label} fallback={() => <CodeBlock code={code} />}>
            <RichCard route={route} code={code} onFullscreen={onFullscreen} />
          </ErrorBoundary>
        )
      })}
    </div>
  )
})
