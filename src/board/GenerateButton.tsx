/*
 * Renders the button that starts generation for the map or lesson pane, together with the dialog
 * behind it. The given items are first cut down to those whose feature the homework's type has;
 * the remaining labels feed the tooltip, the dialog text and the disabled state. A click opens the
 * dialog with these items as checks, and the ticked keys go to onPick, so the request itself is
 * left to the caller.
 */
import { BUTTONS } from '../../common/names'
import type { Assignment } from '../../common/records/assignment'
import { openOverlay } from '../window/overlays'
import { typeFeatureIds, useTypeFeatures } from '../assignment/features'
import { ConfirmDialog } from '../ui/chrome/ConfirmDialog'
import { Button } from '../ui/controls/Button'
import { STOP_JOB } from './PaneWork'
import { usePaneBusy } from './requested'
import styles from './Board.module.css'

type GenerationItem = { key: string; label: string; feature: string }

const NO_GEN_ITEMS_TEXT = '当前版本没有勾选本页可生成的内容'

type GenerateButtonProps = {
  assignment: Assignment
  pane: 'map' | 'lesson'
  items: readonly GenerationItem[]
  /** Gets the keys that the pupil ticked, in the order of the items. */
  onPick: (keys: string[]) => void
  /** In the middle of an empty pane, where it is the one thing to do. */
  main?: { act: string }
}

/** Asks what to generate, and shows while it is under way. */
export function GenerateButton({ assignment, pane, items, onPick, main }: GenerateButtonProps) {
  const features = typeFeatureIds(useTypeFeatures(), assignment.type)
  const busy = usePaneBusy(assignment, pane)
  const offered = items.filter(({ feature }) => features.has(feature))
  // An empty string doubles as the sign that nothing can be generated: it disables the button,
  // sets data-empty to 1 and brings up the hint.
  const labels = offered.map(({ label }) => label).join('、')
  const ask = () => {
    const close = openOverlay(ConfirmDialog, {
      title: BUTTONS.generate,
      text: labels ? `生成本页的${labels}，可能需要3-5分钟，选择本次生成哪些内容：` : NO_GEN_ITEMS_TEXT,
      okText: '开始生成',
      checks: offered,
      onCancel: () => close(),
      // Closes the dialog before the keys are handed on, so it is gone whatever onPick then does
      // or how long that takes.
      onOk: (keys: string[]) => {
        close()
        onPick(keys)
      },
    })
  }
  return (
    <>
      <Button
        size={main ? 'm' : 's'}
        look={main ? 'main' : 'quiet'}
        data-act={main?.act ?? `regen-${pane}`}
        data-busy={busy ? '1' : '0'}
        data-empty={labels ? '0' : '1'}
        title={
          busy
            ? `正在生成本页这几样——生成完（或在卡片上点「${STOP_JOB}」终止）之后就能再点了`
            : labels
              ? `${BUTTONS.generate}本页的：${labels}`
              : NO_GEN_ITEMS_TEXT
        }
        busy={busy}
        disabled={!labels}
        onClick={ask}
      >
        {busy ? '生成中…' : BUTTONS.generate}
      </Button>
      {!labels && (
        <span data-act="regen-tip" className={styles.hint}>
          {NO_GEN_ITEMS_TEXT}
        </span>
      )}
    </>
  )
}
