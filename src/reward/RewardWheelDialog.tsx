/*
 * Shows the prize wheel dialog with its three tabs: the wheel itself, the record of past spins and
 * the rules for earning stars. Balance and ledger come from the shared stars store, price and
 * prizes from the family's settings, and both may still be loading when the dialog opens. A click
 * on the button starts useSpin, which turns the wheel by its rotation; the wheel calls finish when
 * it stops, and the result then replaces the hint. The record tab marks a prize as handed over, or
 * takes that back, through redeemReward.
 */
import { useId, useState } from 'react'
import { dateTimeToMinute } from '../../common/time/labels'
import { useSettings } from '../window/settings'
import { ChromeButton } from '../ui/chrome/ChromeButtons'
import { Overlay } from '../ui/chrome/Overlay'
import { Badge } from '../ui/controls/Badge'
import { Button } from '../ui/controls/Button'
import { single } from '../ui/controls/single'
import { Tabs } from '../ui/controls/Tabs'
import { pendingPrizeCount, spinsNewestFirst } from './ledger'
import { ONLY_FIRST_DAY, STAR_GLYPH, STAR_RULES } from '../assignment/starRules'
import { normalizeRewardSettings } from './settings'
import { redeemReward, useStars } from '../assignment/stars'
import { useSpin } from './useSpin'
import { Wheel } from './Wheel'
import { canSpin } from './wheelMath'
import styles from './RewardWheelDialog.module.css'

/**
 * Shared by the button and the note under the list, which quotes the button's wording.
 */
const REDEEM = '标记已兑现'

/** ① for the first. */
const markOf = (k: number) => String.fromCodePoint(0x2460 + k)

type Tab = 'wheel' | 'history' | 'rules'

/** Where the pupil spends stars on prizes that the family has set. */
export function RewardWheelDialog({ onClose }: { onClose: () => void }) {
  const title = useId()
  const [tab, setTab] = useState<Tab>('wheel')
  // Selects just the number of spins, so the dialog's frame doesn't depend on the rest of the
  // store. The tab shows the number once it is above zero.
  const drawn = useStars(({ reward }) => reward.ledger.spins.length)
  return (
    <Overlay
      level="modal"
      onEscape={onClose}
      onMask={onClose}
      mask={{ 'data-act': 'reward-dialog-mask' }}
      data-act="reward-dialog"
      aria-labelledby={title}
      className={styles.dialog}
    >
      <header className={styles.head}>
        <h2 id={title} data-act="reward-dialog-title">
          幸运转盘
        </h2>
        <ChromeButton data-act="reward-dialog-close" label="关闭" close onClick={onClose} />
      </header>
      <Tabs<Tab>
        data-act="reward-tabs"
        label="幸运转盘"
        value={tab}
        onValue={setTab}
        tabs={[
          { value: 'wheel', label: '幸运转盘', 'data-act': 'reward-tab-wheel' },
          {
            value: 'history',
            label: drawn > 0 ? `抽奖记录（${drawn}）` : '抽奖记录',
            'data-act': 'reward-tab-history',
          },
          { value: 'rules', label: '得星说明', 'data-act': 'reward-tab-rules' },
        ]}
      />
      {/* The wheel stays in the page, so that looking something up doesn't stop it. */}
      <div hidden={tab !== 'wheel'} className={styles.turning}>
        <WheelTab />
      </div>
      {tab === 'history' && <History />}
      {tab === 'rules' && <Rules />}
    </Overlay>
  )
}

/**
 * Settings that haven't arrived go through the same normalising, so callers can take a price and
 * prizes from it at once. Whether these are the family's own is for useCounting to say.
 */
const useRewardSettings = () => normalizeRewardSettings(useSettings((settings) => settings?.reward))

/** What is still awaited before anything can be said of the stars, the prizes or the price; else nothing. */
function useCounting(): string {
  const { loaded, problem } = useStars()
  const set = useSettings((settings) => settings !== undefined)
  // A problem is told only while stars or settings are missing, and then goes before the waiting
  // text. The empty answer means that both are there, and callers test for it.
  return loaded && set ? '' : problem || '正在数你的星星…'
}

function WheelTab() {
  const { costStars: cost, prizes } = useRewardSettings()
  const balance = useStars(({ reward }) => reward.balance)
  const counting = useCounting()
  const { rotation, spinning, result, error, spin, finish } = useSpin(prizes, cost, balance)
  // Both conditions are needed: before loading ends, balance and price could look sufficient
  // without being the real ones.
  const enough = !counting && canSpin(balance, cost, prizes)
  // The order decides what the pupil reads: a turning wheel first, then an error, then what is
  // still awaited, and last the balance. With a price of 10 and 7 stars it asks for 3 more; the
  // difference is held at zero, so it can't turn negative.
  const hint = spinning
    ? '转盘转起来啦，看看停在哪一格…'
    : error ||
      counting ||
      (enough ? '星星攒够啦，点下面的按钮试试手气' : `再攒 ${Math.max(0, cost - balance)} 颗星就能抽一次奖`)
  // The balance is an ellipsis while counting, since a number would pass for the real one. The
  // button is locked during a spin as well as when the stars don't suffice, so a second spin can't
  // be started from it.
  return (
    <div data-act="reward-dialog-stage" className={styles.stage}>
      <p data-act="reward-dialog-balance" className={styles.balance}>
        现在有 <b>{counting ? '…' : balance}</b> 颗星 · 每次抽奖用 {cost} 颗星
      </p>
      <Wheel prizes={prizes} rotation={rotation} onStop={finish} />
      {result ? (
        <div data-act="reward-result" role="status" className={styles.result}>
          <p>
            恭喜抽中 <b data-act="reward-result-prize">{result.prize}</b>
          </p>
          <span>
            用掉 {cost} 颗星，还剩 {result.balance} 颗
          </span>
        </div>
      ) : (
        <p data-act="reward-hint" role="status" className={styles.hint}>
          {hint}
        </p>
      )}
      <Button
        look="main"
        size="l"
        data-act="reward-spin"
        disabled={!enough || spinning}
        onClick={single(() => void spin())}
      >
        {spinning ? '抽奖中…' : result ? '再抽一次' : '开始抽奖'}
      </Button>
      <div data-act="reward-prize-list" className={styles.prizes}>
        本轮奖品
        {prizes.map((prize, k) => (
          <span key={k} title={prize}>
            {prize}
          </span>
        ))}
      </div>
    </div>
  )
}

function History() {
  const ledger = useStars(({ reward }) => reward.ledger)
  const counting = useCounting()
  // The id of the row whose change is under way; its button is disabled meanwhile.
  const [running, setRunning] = useState('')
  const redeem = async (id: string, redeemed: boolean) => {
    // One change at a time for the whole list: a click on another row is dropped until the running
    // one has ended.
    if (running) return
    setRunning(id)
    await redeemReward(id, redeemed)
    setRunning('')
  }
  // An empty ledger may just not be loaded yet, so the waiting or problem text goes before the
  // statement that nothing was drawn.
  if (ledger.spins.length === 0) {
    return (
      <div data-act="reward-history" className={styles.pane}>
        <p data-act="reward-history-empty">{counting || '还没有抽奖记录，先攒星星抽一次吧'}</p>
      </div>
    )
  }
  return (
    <div data-act="reward-history" className={styles.pane}>
      <p data-act="reward-history-sum">
        一共抽了 {ledger.spins.length} 次 · 还有 {pendingPrizeCount(ledger)} 个奖品待兑现
      </p>
      <ul data-act="reward-history-list" className={styles.list}>
        {spinsNewestFirst(ledger).map(({ id, at, cost, prize, redeemedAt }) => {
          // The time of handing over doubles as the flag, with zero for a prize still owed. The
          // button sends the opposite of this state, so the same handler marks and unmarks.
          const redeemed = redeemedAt > 0
          return (
            <li key={id} data-act="reward-history-row" data-redeemed={redeemed} className={styles.row}>
              <div>
                <b data-act="reward-history-prize">{prize}</b>
                <span>
                  {dateTimeToMinute(at) || '时间未记录'} · 用掉 {cost} 颗星
                </span>
              </div>
              <Badge data-act="reward-history-tag" tone={redeemed ? 'right' : 'star'}>
                {redeemed ? '已兑现' : '待兑现'}
              </Badge>
              <Button
                size="s"
                data-act={redeemed ? 'reward-unredeem' : 'reward-redeem'}
                disabled={running === id}
                onClick={single(() => void redeem(id, !redeemed))}
              >
                {redeemed ? '撤销兑现' : REDEEM}
              </Button>
            </li>
          )
        })}
      </ul>
      <p className={styles.note}>记录已经保存，关掉窗口也不会丢；家长核对后点「{REDEEM}」。</p>
    </div>
  )
}

function Rules() {
  const { costStars } = useRewardSettings()
  // Rows are numbered by their place in STAR_RULES, so reordering the rules renumbers them. Each
  // starts its animation 70 ms after the one above: the third waits 140 ms.
  return (
    <div data-act="reward-rules" className={styles.pane}>
      <p data-act="reward-rules-sum">每份作业得星不封顶 · 每次抽奖用 {costStars} 颗星</p>
      <ul data-act="reward-rules-list" className={styles.list}>
        {STAR_RULES.map(({ key, text, stars }, k) => (
          <li
            key={key}
            data-act={`reward-rules-row-${k + 1}`}
            className={styles.row}
            style={{ animationDelay: `${k * 70}ms` }}
          >
            <span>
              {STAR_GLYPH} {markOf(k)}
            </span>
            <div data-act={`reward-rules-label-${k + 1}`}>{text}</div>
            <b data-act={`reward-rules-stars-${k + 1}`}>{stars}</b>
          </li>
        ))}
      </ul>
      <p className={styles.note}>交完作业按当天亮星数结算一次，跨天不再变动。{ONLY_FIRST_DAY}</p>
    </div>
  )
}
