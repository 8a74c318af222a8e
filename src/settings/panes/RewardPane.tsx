/*
 * Edits the rules of the prize wheel: how many stars one spin costs and which prizes are on it.
 * The pane keeps no state of its own. `rewardView` derives what is shown from the draft, and the
 * fields hand their changes to `write`, which puts a whole reward object back. The star balance is
 * read separately over the bridge and is only displayed.
 */
import type { RewardSettings } from '../../../common/records/settings'
import { PRIZE_LABEL_MAX } from '../../../common/settings/reward'
import { ONLY_FIRST_DAY } from '../../assignment/starRules'
import { bridge } from '../../bridge'
import { normalizeRewardSettings } from '../../reward/settings'
import { NumberField } from '../../ui/controls/NumberField'
import { useReading } from '../../window/keepReading'
import type { PaneProps } from '../categories'
import { editDraft, useDraft } from '../draft'
import { AddRow, EditRows } from '../EditRows'
import { Group, Line } from '../Group'

/** What is being edited stays as it was typed; whoever spins the wheel gets it made fit. */
function rewardView(stored: RewardSettings | undefined): RewardSettings {
  // Without an array of prizes there is nothing typed that has to be preserved, so the normalizer
  // supplies complete settings. The check covers a missing `stored` as well.
  if (!Array.isArray(stored?.prizes)) return normalizeRewardSettings(stored)
  // A missing or non-numeric cost becomes 0, which is also the field's value for empty: "abc"
  // gives NaN, then 0, and the placeholder appears, while "12" gives 12.
  return { costStars: Number(stored.costStars) || 0, prizes: stored.prizes }
}

export function RewardPane({ shown }: PaneProps) {
  const view = rewardView(useDraft((draft) => draft.reward))
  const { costStars, prizes } = view
  // Lays the patch over `view`, not over the stored object, so both fields are written together.
  // Renaming a prize in a draft without a reward therefore also stores the cost that the
  // normalizer supplied.
  const write = (patch: Partial<RewardSettings>) => editDraft({ reward: { ...view, ...patch } })
  const { value: stars, problem } = useReading('星星余额', () => bridge.rewardGet(), { shown })
  return (
    <>
      <Group
        title="抽奖规则"
        hint={`每份作业得星不封顶，按天结算：当天所有已交作业的得星数加起来记进账本。${ONLY_FIRST_DAY}抽一次扣掉门槛星数，扣掉的星不会回来。各奖项等概率、可以重复抽中。`}
      >
        <Line>
          <span>抽一次需要</span>
          <NumberField
            size="s"
            min={1}
            max={999}
            aria-label="抽一次需要几颗星"
            data-act="reward-set-cost"
            // An emptied field stays empty; the wheel then asks for the usual number.
            empty={0}
            placeholder="10"
            value={costStars}
            onValue={(cost) => write({ costStars: Math.trunc(cost) })}
            unit="颗星"
          />
        </Line>
        <p data-act="reward-set-balance">
          {problem || (stars ? `当前这个使用人还有 ${stars.balance} 颗星可用` : '正在读取星星余额…')}
        </p>
      </Group>
      <Group title={`抽奖项 ${prizes.length} 项`}>
        <div>
          <EditRows
            prefix="reward-set-prize"
            rows={prizes.map((text) => ({ text }))}
            max={PRIZE_LABEL_MAX}
            placeholder="奖项名称"
            nameOf={(at) => `第 ${at + 1} 个奖项`}
            onText={(at, text) => write({ prizes: prizes.with(at, text) })}
            onRemove={(at) => write({ prizes: prizes.filter((_, index) => index !== at) })}
            lastStays="至少保留一个奖项"
          />
        </div>
        <AddRow
          prefix="reward-set-prize"
          placeholder="输入新的奖项名称"
          max={PRIZE_LABEL_MAX}
          taken={prizes}
          onAdd={(text) => write({ prizes: [...prizes, text] })}
        />
      </Group>
    </>
  )
}
