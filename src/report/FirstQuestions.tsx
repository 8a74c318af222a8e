/*
 * Draws a greeting with one button for each question of the group that comes first in
 * PARENT_QUESTIONS; a press hands the whole preset to onAsk.
 */
import type { ReportPreset } from '../../common/records/settings'
import { Button } from '../ui/controls/Button'
import { single } from '../ui/controls/single'
import { Sprout } from '../ui/controls/Sprout'
import { presetTitle } from './PresetChip'
import { PARENT_QUESTIONS } from './presets'
import styles from './ReportRoom.module.css'

/**
 * The group is read inside the filter, so an empty list gives no buttons instead of an error. The
 * order is kept, and the question at 0 gets the main look.
 */
const OVERVIEW = PARENT_QUESTIONS.filter(({ group }) => group === PARENT_QUESTIONS[0]!.group)

/** The way in, as long as nothing was asked. */
export const FirstQuestions = ({ onAsk }: { onAsk: (preset: ReportPreset) => void }) => (
  <div data-act="report-first" className={styles.first}>
    <Sprout />
    <h2>想知道学得怎么样？</h2>
    <div className={styles.offers}>
      {OVERVIEW.map((preset, at) => (
        <Button
          key={preset.id}
          size="l"
          look={at ? 'quiet' : 'main'}
          data-id={preset.id}
          title={presetTitle(preset)}
          onClick={single(() => onAsk(preset))}
        >
          {preset.label}
        </Button>
      ))}
    </div>
    <p>点上面一条，或者直接写下你想问的——会带着这份学情事实去问，图表也会一起画出来。</p>
  </div>
)
