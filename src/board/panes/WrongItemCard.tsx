/*
 * Draws a single wrong question with its answer, its cause and the pupil's own summary, leaving
 * out the facts that are blank. The card keeps no state of its own: the buttons hand the item to
 * the given actions, and the look changes only when an item with another state comes in. Two of
 * the buttons work as switches whose label and effect follow from that state.
 */
import type { WrongItem } from '../../../common/records/study'
import { splitReasonSections } from '../../assignment/reasonSections'
import { MathText } from '../../rich/MathText'
import { Badge } from '../../ui/controls/Badge'
import { Button } from '../../ui/controls/Button'
import { Card } from '../../ui/controls/Card'
import styles from './WeakPane.module.css'

/**
 * What the card can ask of its owner. The optional actions decide which buttons exist: without
 * `learn` or `explain` the matching button isn't drawn at all.
 */
export type WrongItemActions = {
  /**
   * The card doesn't wait for the promise or look at its outcome, so failures are for the
   * implementation to handle. The card passes only 'open' and 'ignored' here.
   */
  setState: (item: WrongItem, state: WrongItem['state']) => Promise<void>
  learn?: (item: WrongItem, stem: string) => void
  /**
   * The way to "mastered" leads through here: for an item not yet mastered the button calls this
   * and leaves the state alone, so the owner has to set it after the check.
   */
  check: (item: WrongItem, stem: string) => void
  explain?: (item: WrongItem, stem: string) => void
}

/**
 * The stem comes apart from the item and goes along with `learn`, `check` and `explain`. An empty
 * one is shown as not recorded, but is still passed on.
 */
type WrongItemCardProps = { item: WrongItem; stem: string; actions: WrongItemActions }

/** One question that went wrong, why, and what the pupil can do about it. */
export function WrongItemCard({ item, stem, actions }: WrongItemCardProps) {
  const { id, question, studentAnswer, reason, selfSummary, state } = item
  // The states exclude each other, and undoing either leads to 'open'. A mastered item that is
  // ignored and then taken back therefore ends as 'open', not as mastered.
  const mastered = state === 'mastered'
  const ignored = state === 'ignored'
  // May come out empty for a reason without labelled parts; the reason is then shown whole, so its
  // text isn't lost.
  const sections = splitReasonSections(reason)
  return (
    <Card data-act="weak-wrong" data-id={id} data-state={state} className={styles.card}>
      <header className={styles.cardHead}>
        <b data-act="weak-wrong-no">{question ? <MathText text={question} /> : '未标号'}</b>
        {mastered && <Badge tone="right">已掌握，非常棒！</Badge>}
        {ignored && <Badge>已忽略</Badge>}
      </header>
      <p data-act="weak-wrong-text" title={stem} className={styles.stem}>
        {stem ? <MathText text={stem} /> : '题干没记下来'}
      </p>
      <dl className={styles.facts}>
        {studentAnswer && (
          <div data-act="weak-wrong-ans">
            <dt>你的答案</dt>
            <dd>
              <MathText text={studentAnswer} />
            </dd>
          </div>
        )}
        {reason && (
          <div data-act="weak-wrong-why">
            <dt>错因</dt>
            <dd>
              {sections.length > 0 ? (
                sections.map(({ label, body }, at) => (
                  <p key={at}>
                    <b>{label}</b> <MathText text={body} />
                  </p>
                ))
              ) : (
                <MathText text={reason} />
              )}
            </dd>
          </div>
        )}
        {selfSummary && (
          <div data-act="weak-wrong-summary">
            <dt>自我总结</dt>
            <dd>{selfSummary}</dd>
          </div>
        )}
      </dl>
      <footer data-act="weak-wrong-acts" className={styles.acts}>
        {actions.learn && (
          <Button
            size="s"
            data-act="weak-master-open"
            data-id={id}
            title="把这道题讲透：超详细解题 + 相关知识点 + 相似练习题"
            onClick={() => actions.learn?.(item, stem)}
          >
            💡 学透这道题
          </Button>
        )}
        <Button
          size="s"
          data-act="weak-mastered"
          title={mastered ? '标记回"还要复习"' : '先口头答几道题，过了才算已掌握'}
          onClick={() => (mastered ? void actions.setState(item, 'open') : actions.check(item, stem))}
        >
          {mastered ? '↩ 还要复习' : '✓ 此题已掌握'}
        </Button>
        {actions.explain && (
          <Button
            size="s"
            look="plain"
            data-act="weak-graph-open"
            data-id={id}
            title="看这一道题的「知识点 → 易错点 → 可能的错因」关系图，并在下面写下你的自我总结"
            onClick={() => actions.explain?.(item, stem)}
          >
            🕸 错因分析
          </Button>
        )}
        <Button
          size="s"
          look="plain"
          data-act="weak-ignore"
          data-id={id}
          title={ignored ? '撤回到待复习' : '这道题不用复习了，标成「已忽略」'}
          className={styles.ignore}
          onClick={() => void actions.setState(item, ignored ? 'open' : 'ignored')}
        >
          {ignored ? '↩ 取消忽略' : '⊘ 忽略此题'}
        </Button>
      </footer>
    </Card>
  )
}
