/*
 * Draws a finished cause map as one SVG: edges first, so that the boxes cover their ends, then one
 * group for each box. Positions and wrapped lines come ready from the layout, and the viewBox
 * scales them to the width of the page. A box goes through one of two renderers, depending on
 * whether its text holds a formula.
 */
import { autoWrapLatex, splitMath } from '../../formulas/math'
import { MathText } from '../../rich/MathText'
import { CAUSE_FONT_PX, type CauseBox, type CauseMap } from './layout'
import styles from './causes.module.css'

/**
 * One formula anywhere sends the whole box to Typeset, plain words included, because SVG text
 * can't hold typeset math.
 */
const hasMath = (text: string) => splitMath(autoWrapLatex(text)).some(({ math }) => math)

/** The map of causes, drawn into the width that there is. */
export const CauseDiagram = ({ map }: { map: CauseMap }) => (
  <svg
    role="img"
    aria-label="知识点、易错点、错因的关系图"
    data-act="wg-svg"
    data-boxes={map.boxes.length}
    data-edges={map.edges.length}
    viewBox={`0 0 ${map.w} ${map.h}`}
    className={styles.diagram}
  >
    {map.edges.map(({ id, kind, x1, y1, x2, y2, cx1, cx2 }) => (
      <path
        key={id}
        data-act="wg-edge"
        data-kind={kind}
        d={`M ${x1} ${y1} C ${cx1} ${y1}, ${cx2} ${y2}, ${x2} ${y2}`}
        className={styles.edge}
      />
    ))}
    {map.boxes.map((box) => (
      <g key={box.id} data-act="wg-node" data-kind={box.kind} className={styles.node}>
        <title>{box.text}</title>
        <rect x={box.x} y={box.y} width={box.w} height={box.h} rx={10} />
        {hasMath(box.text) ? <Typeset box={box} /> : <Lines box={box} />}
      </g>
    ))}
  </svg>
)

/**
 * The first line goes up by half of what the others add, which keeps the block centred: three
 * lines start at -1.24em and end at +1.24em. Each tspan repeats x, since it would otherwise go on
 * where the line before it ended.
 */
const Lines = ({ box: { x, y, w, h, lines } }: { box: CauseBox }) => (
  <text x={x + w / 2} y={y + h / 2} fontSize={CAUSE_FONT_PX} textAnchor="middle" dominantBaseline="central">
    {lines.map((line, at) => (
      <tspan key={at} x={x + w / 2} dy={at === 0 ? `${-(lines.length - 1) * 0.62}em` : '1.24em'}>
        {line}
      </tspan>
    ))}
  </text>
)

/** Formulas can't be set in lines of an image, so they take the room that their source was given. */
const Typeset = ({ box: { x, y, w, h, text, lines, lineHeight } }: { box: CauseBox }) => (
  <foreignObject x={x} y={y} width={w} height={h}>
    <div className={styles.typeset} style={{ fontSize: CAUSE_FONT_PX, lineHeight: `${lineHeight}px` }}>
      <span style={{ WebkitLineClamp: lines.length }}>
        <MathText text={text} />
      </span>
    </div>
  </foreignObject>
)
