import type { ReportPreset } from '../../common/records/settings'
import { AskChip } from '../chat/TalkRoom'
import { single } from '../ui/controls/single'
import { scopeText } from './segments'

/** What a press asks, and how far back the answer looks. */
export const presetTitle = ({ question, days }: ReportPreset): string =>
  `${question}（按「${scopeText(days)}」这份事实来问）`

type PresetChipProps = {
  preset: ReportPreset
  selectedId: string
  /** An answer is on its way. */
  busy: boolean
  onAsk: (preset: ReportPreset) => void
}

/** A question that is asked with one press. */
export const PresetChip = ({ preset, selectedId, busy, onAsk }: PresetChipProps) => (
  <AskChip
    data-act="report-preset"
    data-id={preset.id}
    on={preset.id === selectedId}
    disabled={busy}
    title={presetTitle(preset)}
    onClick={single(() => onAsk(preset))}
  >
    {preset.label}
  </AskChip>
)
