/*
 * Lets the user read and reword the prompts for the model. The catalogue read over the bridge is
 * joined with the definitions kept on the page, sorted into groups, and shown as one collapsible
 * item per prompt. Edits go to the settings draft: an item stores its override through
 * `withPrompt` and drops it through `withoutOverride`, while the button at the end empties the
 * whole map of overrides. Text and badge are derived from that same draft, so they follow typing
 * and resetting without any state of their own.
 */
import { useState } from 'react'
import type { PromptDef } from '../../../common/records/prompt'
import { askConfirm } from '../../window/overlays'
import { bridge } from '../../bridge'
import { useReading } from '../../window/keepReading'
import { Badge } from '../../ui/controls/Badge'
import { Button } from '../../ui/controls/Button'
import { Panel } from '../../ui/controls/Panel'
import { TextArea } from '../../ui/controls/TextArea'
import { currentDraft, editDraft, useDraft } from '../draft'
import { Group, Line } from '../Group'
import {
  isModified,
  PAGE_PROMPT_DEFS,
  promptGroups,
  promptText,
  withoutOverride,
  withPrompt,
} from '../promptList'
import styles from './PromptsPane.module.css'

export function PromptsPane() {
  // While the reading has no value, the empty default still lets the page's own prompts be listed.
  const { value: catalogue = [] } = useReading('提示词', () => bridge.getPromptCatalog())
  const list = [...catalogue, ...PAGE_PROMPT_DEFS]
  return (
    <Group
      title="提示词配置（改完即生效）"
      hint="这些话告诉模型怎样讲解、批改和提问。不改也一切正常；改坏了随时可以重置。"
    >
      {promptGroups(list).map(([group, entries]) => (
        <div key={group} className={styles.group}>
          <h4>{group}</h4>
          {entries.map((entry) => (
            <PromptItem key={entry.id} entry={entry} />
          ))}
        </div>
      ))}
      <Line>
        <Button data-act="prompts-reset-all" onClick={() => void resetAll()}>
          全部重置为默认
        </Button>
      </Line>
    </Group>
  )
}

async function resetAll() {
  // Counts stored overrides, not listed prompts. A draft without `prompts` gives 0 and ends here,
  // so nobody is asked to confirm a reset that would change nothing.
  const changed = Object.keys(currentDraft().prompts ?? {}).length
  if (changed === 0) return
  const question = `你改过的 ${changed} 条提示词都会换回默认内容，改过的文字找不回来。`
  if (await askConfirm({ title: '全部重置为默认', text: question, okText: '全部重置', danger: true })) {
    editDraft({ prompts: {} })
  }
}

function PromptItem({ entry }: { entry: PromptDef }) {
  const text = useDraft((draft) => promptText(entry, draft.prompts))
  const modified = useDraft((draft) => isModified(entry, draft.prompts))
  // Follows the native state of `<details>`, so that the large text area is mounted only while the
  // item is unfolded. Folding loses nothing, since the typed text lives in the draft.
  const [open, setOpen] = useState(false)
  return (
    <details
      className={styles.item}
      data-prompt={entry.id}
      onToggle={(event) => setOpen(event.currentTarget.open)}
    >
      <summary>
        <span>{entry.label}</span>
        {modified && <Badge tone="accent">已修改</Badge>}
        {entry.formatContract && <span title="含程序依赖的输出格式">⚠</span>}
      </summary>
      {open && (
        <div className={styles.body}>
          <p>{entry.desc}</p>
          {entry.formatContract && <Panel tone="star">{entry.formatContract}</Panel>}
          <TextArea
            aria-label={entry.label}
            rows={20}
            spellCheck={false}
            className={styles.text}
            value={text}
            onValue={(typed) => editDraft({ prompts: withPrompt(currentDraft().prompts, entry, typed) })}
          />
          <Line>
            <Button
              size="s"
              disabled={!modified}
              onClick={() => editDraft({ prompts: withoutOverride(currentDraft().prompts, entry.id) })}
            >
              重置为默认
            </Button>
            <span>{text.length} 字</span>
          </Line>
        </div>
      )}
    </details>
  )
}
