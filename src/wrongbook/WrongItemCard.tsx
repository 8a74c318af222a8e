/*
 * Draws one wrong question with its answer, the reason and four buttons, for the board and for the
 * book. `prefix` chooses between the two: it decides which facts are listed and how the parts are
 * marked. The card changes nothing itself; the buttons hand the question to `actions`, and the new
 * state comes back through the props. Facts without content are left out, so the list has no empty
 * labels.
 */
import type { ReactNode } from 'react'
import type { WrongItem } from '../../common/records/study'
import { withoutUnderlines } from '../../common/text/underlined'
import { splitReasonSections } from '../assignment/reasonSections'
import { MathText } from '../rich/MathText'
import { PrintedText } from '../rich/PrintedText'
import { Badge } from '../ui/controls/Badge'
import { Button } from '../ui/controls/Button'
import { Card } from '../ui/controls/Card'
import { cx } from '../ui/controls/cx'
import { single } from '../ui/controls/single'
import type { ShownItem, WrongItemActions } from './itemActions'
import styles from './WrongItemCard.module.css'

type WrongItemCardProps = ShownItem & {
  /**
   * Gets everything that the buttons do, so the card needs no knowledge of storing or of windows.
   */
  actions: WrongItemActions
  /** The marks of its controls begin with `weak` on the board, with `wb` in the book. */
  prefix: 'weak' | 'wb'
  /** Where it comes from, beside the question. */
  side?: ReactNode
}

/** One question that went wrong, why, and what the pupil can do about it. */
export function WrongItemCard({ actions, prefix, side, ...shown }: WrongItemCardProps) {
  // Kept together as well as taken apart, because `learn`, `check` and `explain` take the whole of
  // `shown`, while `setState` takes only the item.
  const { item, stem } = shown
  const { id, question, state } = item
  // Marks the card and its parts, while the ignored badge and the buttons use the bare prefix: in
  // the book the number is `wb-item-no` but the button `wb-mastered`.
  const part = prefix === 'weak' ? 'weak-wrong' : 'wb-item'
  return (
    <Card
      data-act={part}
      data-id={id}
      data-state={state}
      className={cx(styles.card, side !== undefined && styles.withSide)}
    >
      {side}
      <div className={styles.main}>
        <header className={styles.head}>
          <b data-act={`${part}-no`}>{question ? <MathText text={question} /> : '未标号'}</b>
          {state === 'mastered' && <Badge tone="right">已掌握，非常棒！</Badge>}
          {state === 'ignored' && <Badge data-act={`${prefix}-ignored-badge`}>已忽略</Badge>}
        </header>
        <p data-act={`${part}-text`} title={withoutUnderlines(stem)} className={styles.stem}>
          {stem ? <PrintedText text={stem} /> : '题干没记下来'}
        </p>
        {prefix === 'weak' ? <BoardFacts item={item} /> : <BookFacts item={item} />}
        <footer data-act={`${part}-acts`} className={styles.acts}>
          <Buttons shown={shown} actions={actions} prefix={prefix} />
        </footer>
      </div>
    </Card>
  )
}

/**
 * The shorter list for the board, without the knowledge point.
 */
const BoardFacts = ({ item: { studentAnswer, reason, selfSummary } }: { item: WrongItem }) => (
  <dl className={styles.facts}>
    <Fact act="weak-wrong-ans" label="你的答案" text={studentAnswer} />
    <Reason act="weak-wrong-why" label="错因" reason={reason} />
    {selfSummary && (
      <Fact act="weak-wrong-summary" label="自我总结">
        {selfSummary}
      </Fact>
    )}
  </dl>
)

/**
 * As on the board, but with the knowledge point, and with colons that belong to the labels.
 */
const BookFacts = ({ item }: { item: WrongItem }) => (
  <dl className={styles.facts}>
    <Fact act="wb-item-ans" label="你的答案：" text={item.studentAnswer} />
    <Reason act="wb-item-why" label="错因：" reason={item.reason} />
    <Fact act="wb-item-kp" label="知识点：" title="批改时判定的知识点" text={item.knowledgePoint} />
    {item.selfSummary && (
      <Fact act="wb-summary-text" label="自我总结：">
        {item.selfSummary}
      </Fact>
    )}
  </dl>
)

/**
 * Give either `text`, which is drawn as maths text, or `children`, which are drawn as they are.
 * With both, `children` win.
 */
type FactProps = { act: string; label: string; title?: string; text?: string; children?: ReactNode }

/**
 * The default for `children` is worked out from `text`. An empty or missing text stays falsy
 * instead of becoming a `MathText`, and so the whole fact disappears rather than leaving a label
 * alone.
 */
const Fact = ({ act, label, title, text, children = text && <MathText text={text} /> }: FactProps) =>
  children ? (
    <div data-act={act} title={title}>
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  ) : null

/**
 * Lists the parts of a reason one below the other, each with its own name in bold.
 */
function Reason({ act, label, reason }: { act: string; label: string; reason: string }) {
  const sections = splitReasonSections(reason)
  // A reason that doesn't fall into sections is shown in one piece; if it is empty as well, `Fact`
  // draws nothing.
  if (sections.length === 0) return <Fact act={act} label={label} text={reason} />
  return (
    <Fact act={act} label={label}>
      {sections.map(({ label: name, body }, at) => (
        <p key={at}>
          <b>{name}</b> <MathText text={body} />
        </p>
      ))}
    </Fact>
  )
}

/**
 * Takes its types from the card's props, so the two can't drift apart.
 */
type ButtonsProps = { shown: ShownItem } & Pick<WrongItemCardProps, 'actions' | 'prefix'>

/**
 * The buttons that may take the question out of the list go through `single`; the two that only
 * open something don't.
 */
function Buttons({ shown, actions, prefix }: ButtonsProps) {
  const { item } = shown
  const { id, state } = item
  // Mastering isn't stored on the press: `check` opens the questions to be answered first. Only
  // the way back to 'open' is stored directly.
  const mastered = state === 'mastered'
  // Ignoring works from both other states, and taking it back leads to 'open', not to the state
  // before: a mastered question that was ignored and fetched back has to be reviewed again.
  const ignored = state === 'ignored'
  // The next question may take the place of one that leaves the list, and must not get the second press.
  return (
    <>
      <Button
        size="s"
        data-act={`${prefix}-master-open`}
        data-id={id}
        title="把这道题讲透：超详细解题 + 相关知识点 + 相似练习题"
        className={styles.learn}
        onClick={() => actions.learn(shown)}
      >
        💡 学透这道题
      </Button>
      <Button
        size="s"
        data-act={`${prefix}-mastered`}
        title={mastered ? '标记回"还要复习"' : '先口头答几道题，过了才算已掌握'}
        onClick={single(() => (mastered ? actions.setState(item, 'open') : actions.check(shown)))}
      >
        {mastered ? '↩ 还要复习' : '✓ 此题已掌握'}
      </Button>
      <Button
        size="s"
        look="plain"
        data-act={`${prefix}-graph-open`}
        data-id={id}
        title="看这一道题的「知识点 → 易错点 → 可能的错因」关系图，并在下面写下你的自我总结"
        onClick={() => actions.explain(shown)}
      >
        🕸 错因分析
      </Button>
      <Button
        size="s"
        look="plain"
        data-act={`${prefix}-ignore`}
        data-id={id}
        title={ignored ? '撤回到待复习' : '这道题不用复习了，标成「已忽略」'}
        className={styles.ignore}
        onClick={single(() => actions.setState(item, ignored ? 'open' : 'ignored'))}
      >
        {ignored ? '↩ 取消忽略' : '⊘ 忽略此题'}
      </Button>
    </>
  )
}
