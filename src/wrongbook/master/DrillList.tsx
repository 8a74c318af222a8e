/*
 * Turns the text of the exercise page into groups of exercises that the pupil answers on paper,
 * uncovers and marks himself. The text is parsed once its request has ended; until then, and after
 * a failure or a text without exercises, a notice stands in place of the list. What is uncovered
 * and marked belongs to the caller: each press builds a new `Checked` and hands it up, and the
 * list is drawn from what comes back down. Exercises are told apart by their place in all groups
 * together, counted from 0.
 */
import { useMemo } from 'react'
import { ModelText } from '../../rich/ModelText'
import { Badge } from '../../ui/controls/Badge'
import { Button } from '../../ui/controls/Button'
import { ConfirmButton } from '../../ui/controls/ConfirmButton'
import { Empty } from '../../ui/controls/Empty'
import { Problem } from '../../ui/controls/Note'
import { single } from '../../ui/controls/single'
import { Busy } from '../../ui/controls/Spinner'
import { takeLostFocus } from '../../ui/layers/useFocusInside'
import { DRILL_TYPE_LABELS, parseDrillGroups, type DrillItem } from './drill'
import { WRITE_AGAIN, type MasterPageState } from './MasterStudy'
import styles from './DrillList.module.css'

type Mark = 'right' | 'wrong'

/**
 * What the pupil has uncovered and how he judged himself, by the places of the exercises: their numbers may begin
 * anew in each group.
 */
export interface Checked {
  /**
   * Kept apart from the marks, so an exercise can be covered again and still keep its verdict.
   */
  shown: ReadonlySet<number>
  /**
   * An exercise without an entry has not been judged yet.
   */
  marks: ReadonlyMap<number, Mark>
}

/**
 * One shared value for every start and reset. Its sets must never be changed in place; the
 * handlers below copy before they write.
 */
export const NOTHING_CHECKED: Checked = { shown: new Set(), marks: new Map() }

/**
 * `delete` answers false when the place was not in the set, and only then is it added: from {0,
 * 2}, place 2 gives {0} and place 1 gives {0, 2, 1}. The copy leaves the caller's set as it was.
 */
const toggled = (set: ReadonlySet<number>, place: number): Set<number> => {
  const next = new Set(set)
  if (!next.delete(place)) next.add(place)
  return next
}

type DrillListProps = {
  state: MasterPageState
  /**
   * Owned by the caller; nothing here remembers a press by itself.
   */
  checked: Checked
  onChecked: (checked: Checked) => void
  onWrite: () => void
}

/** Exercises for paper and pencil: the pupil uncovers an answer when he has done it, and judges himself. */
export function DrillList({ state, checked, onChecked, onWrite }: DrillListProps) {
  const { text, running, error, stopped } = state
  // The text grows while it is being written, so parsing waits for the end. The empty list is not
  // taken for a failed parse, because the running case returns first.
  const groups = useMemo(() => (running ? [] : parseDrillGroups(text)), [running, text])
  // The button for the two cases that have no list, where the footer with its own button is
  // missing.
  const again = (words: string) => (
    <Button look="main" data-act="wm-regen" onClick={single(onWrite)}>
      {words}
    </Button>
  )
  // The order of these exits matters: a running request hides an older error, and an error hides
  // whatever text did arrive.
  if (running) return <Busy data-act="wm-wait">正在出题，稍等一下…</Busy>
  if (error) {
    return (
      <div className={styles.failed}>
        <Problem>{error}</Problem>
        {again('重试')}
      </div>
    )
  }
  // A stopped request may still have left whole groups, which are then shown as usual. Only when
  // there are none does the pupil read why.
  if (groups.length === 0) {
    const why = stopped
      ? `出题已经停止。点「${WRITE_AGAIN}」再来一次。`
      : `这一趟没解析出练习题（模型可能没按格式回）。点「${WRITE_AGAIN}」再来一次。`
    return (
      <Empty art={null} title={why}>
        {again(WRITE_AGAIN)}
      </Empty>
    )
  }

  const { shown, marks } = checked
  // The index in this flat list is the place. With groups of 3 and 2 exercises, the first of the
  // second group has place 3, even if its printed number is 1 again.
  const all = groups.flatMap(({ items }) => items)
  // With 5 exercises, two marked right and one wrong, the score reads 2 right of 3 checked, and 2
  // are left.
  const right = [...marks.values()].filter((mark) => mark === 'right').length
  const left = all.length - marks.size
  // The same verdict pressed twice takes the mark away; the other verdict replaces it. What is
  // uncovered stays so.
  const mark = (place: number, verdict: Mark) => {
    const next = new Map(marks)
    if (next.get(place) === verdict) next.delete(place)
    else next.set(place, verdict)
    onChecked({ shown, marks: next })
  }
  // A single uncovered answer is enough for the footer button to cover them all; only when none is
  // uncovered does it show every one, from place 0 to the last. Covering keeps the marks, while
  // clearing drops both.
  return (
    <>
      {marks.size > 0 && (
        <p data-act="wm-score" className={styles.score}>
          自评做对 {right} / 已核对 {marks.size} 题{left > 0 && `（还有 ${left} 题没核对）`}
        </p>
      )}
      {groups.map(({ title, level, items }, at) => (
        <section key={at} data-act="wm-group">
          <h3 className={styles.group}>
            <Badge tone="accent">{level}</Badge>
            <span>
              <ModelText text={title} />
            </span>
          </h3>
          <ol className={styles.items}>
            {items.map((item, i) => {
              // Found by identity, not by content: `all` holds the very objects of `groups`, so
              // two exercises with the same wording still have their own places.
              const place = all.indexOf(item)
              return (
                <Exercise
                  key={i}
                  item={item}
                  shown={shown.has(place)}
                  mark={marks.get(place)}
                  onToggle={() => onChecked({ marks, shown: toggled(shown, place) })}
                  onMark={(verdict) => mark(place, verdict)}
                />
              )
            })}
          </ol>
        </section>
      ))}
      <footer className={styles.foot}>
        <Button
          data-act="wm-drill-all"
          onClick={() =>
            onChecked({
              marks,
              shown: shown.size ? NOTHING_CHECKED.shown : new Set(all.keys()),
            })
          }
        >
          {shown.size ? '全部盖住' : '全部揭晓'}
        </Button>
        <ConfirmButton
          data-act="wm-drill-reset"
          ask="确定清空？"
          onConfirm={() => onChecked(NOTHING_CHECKED)}
        >
          清空重练
        </ConfirmButton>
        <Button data-act="wm-regen" onClick={single(onWrite)}>
          {WRITE_AGAIN}
        </Button>
      </footer>
    </>
  )
}

type ExerciseProps = {
  item: DrillItem
  shown: boolean
  /**
   * Undefined until the pupil has judged himself, and again after he takes the verdict back.
   */
  mark: Mark | undefined
  /**
   * Serves both ways, to uncover and to cover again.
   */
  onToggle: () => void
  onMark: (verdict: Mark) => void
}

/**
 * Draws one exercise, either with its cover or with answer and verdict buttons. The button to
 * cover it again appears only once there is a mark; before that, only the footer can cover it. The
 * verdict line stands outside this switch and stays visible over a covered answer. A toggle
 * removes the button just pressed, so the first button on either side takes `takeLostFocus`.
 */
function Exercise({ item, shown, mark, onToggle, onMark }: ExerciseProps) {
  // `no` is only printed; the caller's handlers already know the place.
  const { no, type, stem, options, answer, hint } = item
  return (
    <li data-act="wm-q" data-mark={mark} className={styles.exercise}>
      <div className={styles.stem}>
        <Badge>{DRILL_TYPE_LABELS[type]}</Badge>
        <b>{no}.</b>
        <p>
          <ModelText text={stem} />
        </p>
      </div>
      {options && (
        <ul className={styles.options}>
          {options.map((option, at) => (
            <li key={at}>
              <ModelText text={option} />
            </li>
          ))}
        </ul>
      )}
      {shown ? (
        <div className={styles.answer}>
          <p>
            <b>标准答案：</b>
            <ModelText text={answer} />
          </p>
          {hint && (
            <p>
              <b>提示：</b>
              <ModelText text={hint} />
            </p>
          )}
          <div className={styles.judge}>
            <b>你对了吗：</b>
            <Button
              ref={takeLostFocus}
              size="s"
              data-act="wm-q-right"
              aria-pressed={mark === 'right'}
              look={mark === 'right' ? 'main' : 'quiet'}
              onClick={single(() => onMark('right'))}
            >
              ✓ 我做对了
            </Button>
            <Button
              size="s"
              data-act="wm-q-wrong"
              aria-pressed={mark === 'wrong'}
              look={mark === 'wrong' ? 'main' : 'quiet'}
              onClick={single(() => onMark('wrong'))}
            >
              ✗ 我做错了
            </Button>
            {mark && (
              <Button
                look="plain"
                size="s"
                data-act="wm-q-hide"
                title="盖回去，等会儿再做一遍"
                onClick={onToggle}
              >
                盖回去
              </Button>
            )}
          </div>
        </div>
      ) : (
        <button
          ref={takeLostFocus}
          type="button"
          data-act="wm-q-reveal"
          title="先自己在纸上做完，再点开核对"
          className={styles.cover}
          onClick={onToggle}
        >
          👁 答案已盖住 · 点这里揭晓
        </button>
      )}
      {mark && (
        <p data-act="wm-q-verdict" className={styles[mark]}>
          {mark === 'right' ? '✓ 这题过了' : '✗ 这题再看一遍上面的讲解'}
        </p>
      )}
    </li>
  )
}
