import type { WeekBucket } from '../../assignment/wrongStats'
import { TREND, trendBars, trendLabels } from './trend'
import styles from './charts.module.css'

type WeeklyTrendBarsProps = { weeks: readonly WeekBucket[]; onPickWeek: (from: string, to: string) => void }

/** How many mistakes each week brought, and how many of them are mastered by now. */
export function WeeklyTrendBars({ weeks, onPickWeek }: WeeklyTrendBarsProps) {
  const labels = trendLabels(weeks)
  const { width, height, axis } = TREND
  return (
    <div data-act="wbc-trend" className={styles.trend}>
      <svg aria-hidden viewBox={`0 0 ${width} ${height}`} preserveAspectRatio="none">
        {trendBars(weeks).map(({ x, w, open, mastered }, at) => (
          <g key={at}>
            <rect x={x} y={axis - mastered - open} width={w} height={open} className={styles.open} />
            <rect x={x} y={axis - mastered} width={w} height={mastered} className={styles.done} />
          </g>
        ))}
        <line x1={0} x2={width} y1={axis} y2={axis} />
      </svg>
      {weeks.map(({ from, to, label, total, open, mastered }, at) => (
        <button
          key={from}
          type="button"
          data-act="wbc-trend-bar"
          title={`${label}：${total} 条（待复习 ${open} · 已掌握 ${mastered}）· 点这里只看这一周`}
          onClick={() => onPickWeek(from, to)}
        >
          <span>{labels[at]}</span>
        </button>
      ))}
    </div>
  )
}
