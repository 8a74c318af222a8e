/*
 * Lets a thinking effort be chosen from EFFORTS, with the stored value and the change both left to
 * the parent.
 */
import type { ThinkEffort } from '../../common/records/settings'
import { EFFORTS } from '../../common/settings/slots'
import { Select } from '../ui/controls/Select'
import styles from './EffortSelect.module.css'

const LABELS: Readonly<Record<ThinkEffort, string>> = { low: '低', medium: '中', high: '高' }

type EffortSelectProps = {
  value: ThinkEffort | undefined
  /** Shown where none is stored, or something else. */
  fallback: ThinkEffort
  disabled: boolean
  onValue: (effort: ThinkEffort) => void
}

/**
 * The fallback is only displayed; onValue isn't called for it until somebody chooses. The cast
 * holds because the options are made from EFFORTS alone.
 */
export const EffortSelect = ({ value, fallback, disabled, onValue }: EffortSelectProps) => (
  <label className={styles.effort}>
    思考力度
    <Select
      size="s"
      disabled={disabled}
      value={value && EFFORTS.includes(value) ? value : fallback}
      onValue={(effort) => onValue(effort as ThinkEffort)}
    >
      {EFFORTS.map((key) => (
        <option key={key} value={key}>
          {LABELS[key]}
        </option>
      ))}
    </Select>
  </label>
)
