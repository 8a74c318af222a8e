import { late } from '../ui/late'
import { useNavigation } from '../window/navigation'
import { openOverlay, useOverlays } from '../window/overlays'
import { Button } from '../ui/controls/Button'
import { cx } from '../ui/controls/cx'
import { settleStars, useStars } from '../assignment/stars'
import styles from './StarButton.module.css'

const RewardWheelDialog = late(async () => (await import('./RewardWheelDialog')).RewardWheelDialog)

/** Today's stars are mostly counted first, so that none of them is missing from the wheel; a press never waits long. */
async function openRewardWheel(): Promise<void> {
  await Promise.race([settleStars(), new Promise((open) => setTimeout(open, 500))])
  openOverlay(RewardWheelDialog, {}, 'reward')
}

const HIDES = ['viewer', 'photo', 'settings', 'reward']

/** The pupil's stars in the top bar; a new one flies in. */
export function StarButton() {
  const balance = useStars(({ reward }) => reward.balance)
  const loaded = useStars((state) => state.loaded)
  const flight = useStars((state) => state.flight)
  const home = useNavigation(({ module }) => module === 'home')
  const covered = useOverlays(({ list }) =>
    list.some(({ key }) => HIDES.some((prefix) => key.startsWith(prefix))),
  )
  if (!home) return null
  return (
    <Button
      look="plain"
      data-act="open-reward"
      title="用做作业攒下的星星抽一次奖"
      // Unseen but still there and able to hold the focus, which the wheel gives back.
      tabIndex={covered ? -1 : undefined}
      className={cx(styles.button, covered && styles.covered)}
      onClick={() => void openRewardWheel()}
    >
      ⭐ {loaded ? balance : '…'} 颗星
      {flight > 0 && !covered && (
        <span
          key={flight}
          data-act="tb-star-fly"
          aria-hidden
          className={styles.flying}
          onAnimationEnd={() => useStars.setState({ flight: 0 })}
        >
          ⭐
        </span>
      )}
    </Button>
  )
}
