/*
 * Lists the questions by group, with tools to order, change and delete those of the family's own
 * group, and puts the editor in place of the list while there is a draft. The draft lives in a
 * store outside the component, so it outlasts the panel. Saving, deleting and moving all go
 * through store, which hands changeCustomPresets a function from the old list to the new one and
 * reports a failure through onNotice.
 */
import type { ComponentProps } from 'react'
import { create } from 'zustand'
import type { ReportPreset } from '../../common/records/settings'
import { moveItem } from '../assignment/dictionary'
import { plainMessage } from '../bridge'
import { AskSide } from '../chat/TalkRoom'
import { Button, IconButton } from '../ui/controls/Button'
import { Chips } from '../ui/controls/Chip'
import { single } from '../ui/controls/single'
import { Sprout } from '../ui/controls/Sprout'
import { askConfirm } from '../window/overlays'
import { changeCustomPresets, customOf } from './customPresets'
import { PresetChip } from './PresetChip'
import { draftOf, PresetEditor, type PresetDraft } from './PresetEditor'
import { CUSTOM_PRESET_GROUP, MAX_CUSTOM_PRESETS, normalizeCustomPreset, presetGroups } from './presets'
import styles from './PresetSide.module.css'

/** A question that is half written waits while somebody looks into another room. */
const useDraft = create<{ draft?: PresetDraft }>(() => ({}))
/**
 * Called without a draft it closes the editor. The key has to be written even when it is
 * undefined, because setState merges and would otherwise keep the old draft.
 */
const setDraft = (draft?: PresetDraft) => useDraft.setState({ draft })

/**
 * What the panel passes on to its chips unchanged; the preset is added where a chip is drawn.
 */
type ChipsProps = Omit<ComponentProps<typeof PresetChip>, 'preset'>

type PresetSideProps = ChipsProps & {
  presets: readonly ReportPreset[]
  /**
   * An empty text takes the last notice away.
   */
  onNotice: (text: string) => void
  onClose: () => void
}

/** Good first questions in groups, and those that the family adds. */
export function PresetSide({ presets, onNotice, onClose, ...chips }: PresetSideProps) {
  const { draft } = useDraft()
  const custom = customOf(presets)
  // Also holds for a list that is longer than the limit. It blocks adding, while changing and
  // deleting stay possible.
  const full = custom.length >= MAX_CUSTOM_PRESETS

  // Resolves to whether the change was stored. A failed write becomes a notice and false, so
  // callers need no catch of their own, but they have to look at the result before they drop
  // anything.
  const store = async (change: Parameters<typeof changeCustomPresets>[0]): Promise<boolean> => {
    onNotice('')
    try {
      await changeCustomPresets(change)
      return true
    } catch (error) {
      // An error without a readable message still gets a reason behind the colon.
      onNotice(`没存住：${plainMessage(error) || '写入设置失败'}`)
      return false
    }
  }
  // Without a preset from before, the question is new and goes to the end of the list; otherwise
  // it takes the place of the one with the same id. The id of the draft is overwritten by that of
  // the old preset, which is undefined for a new one.
  const save = async ({ preset: before, ...fields }: PresetDraft) => {
    const preset = normalizeCustomPreset({ ...fields, id: before?.id })
    // The draft is left as it is here, so the editor stays open with what was written.
    if (!preset) return onNotice('标题和具体要求都要填上：标题是给你看的，要求是发给老师的。')
    const stored = await store((list) =>
      before ? list.map((one) => (one.id === before.id ? preset : one)) : [...list, preset],
    )
    // What could not be stored is still there to be tried again.
    if (stored) setDraft()
  }
  const remove = async ({ id, label }: ReportPreset) => {
    const sure = await askConfirm({
      title: '删掉这条常用问题？',
      text: `「${label}」删掉之后找不回来了。`,
      okText: '删除',
      danger: true,
    })
    if (sure) await store((list) => list.filter((one) => one.id !== id))
  }
  // The place is looked up by id in the list that the change is given, not taken from the screen,
  // which may be behind. An id that is gone leaves the list as it was.
  const move = (id: string, step: 1 | -1) =>
    store((list) => {
      const at = list.findIndex((one) => one.id === id)
      return at < 0 ? list : moveItem(list, at, step)
    })

  // Adding is disabled while a draft is open, as a new blank draft would replace the one being
  // written.
  const foot = (
    <footer className={styles.foot}>
      <Button
        look="plain"
        size="s"
        data-act="rp-add"
        title={full ? `最多 ${MAX_CUSTOM_PRESETS} 条，先删一条再加` : '加一条你自己想问的'}
        disabled={full || !!draft}
        onClick={() => setDraft(draftOf())}
      >
        ＋ 新增常用问题
      </Button>
      {full && <span data-act="rp-full">最多 {MAX_CUSTOM_PRESETS} 条</span>}
      <span className={styles.art}>
        <Sprout size={56} />
      </span>
    </footer>
  )
  // The family's own group is drawn from custom, so that at and custom.length tell which row is
  // first or last and has its arrow disabled.
  return (
    <AskSide prefix="rp" title="常用问题" count={presets.length} onClose={onClose} foot={foot}>
      {draft ? (
        <PresetEditor
          draft={draft}
          onChange={setDraft}
          onSave={() => void save(draft)}
          onCancel={() => setDraft()}
        />
      ) : (
        presetGroups(presets).map((group) => (
          <section key={group} data-group={group}>
            <h3>{group}</h3>
            {group === CUSTOM_PRESET_GROUP ? (
              custom.map((preset, at) => (
                <div key={preset.id} className={styles.own}>
                  <PresetChip {...chips} preset={preset} />
                  <span className={styles.tools}>
                    <IconButton
                      size="s"
                      label="上移"
                      data-act="rp-up"
                      disabled={at === 0}
                      onClick={single(() => void move(preset.id, -1))}
                    >
                      ↑
                    </IconButton>
                    <IconButton
                      size="s"
                      label="下移"
                      data-act="rp-down"
                      disabled={at === custom.length - 1}
                      onClick={single(() => void move(preset.id, 1))}
                    >
                      ↓
                    </IconButton>
                    <IconButton
                      size="s"
                      label={`改「${preset.label}」的标题和要求`}
                      data-act="rp-edit"
                      onClick={() => setDraft(draftOf(preset))}
                    >
                      ✎
                    </IconButton>
                    <IconButton
                      size="s"
                      label={`删掉「${preset.label}」`}
                      data-act="rp-del"
                      onClick={() => void remove(preset)}
                    >
                      ✕
                    </IconButton>
                  </span>
                </div>
              ))
            ) : (
              <Chips>
                {presets
                  .filter((preset) => preset.group === group)
                  .map((preset) => (
                    <PresetChip key={preset.id} {...chips} preset={preset} />
                  ))}
              </Chips>
            )}
          </section>
        ))
      )}
    </AskSide>
  )
}
