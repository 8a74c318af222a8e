/*
 * Checks the rule for masked key fields and the saving of the settings draft, with a fake bridge
 * and a fake clock. Each test begins with the same stored settings and an open draft, makes edits,
 * moves the clock and looks at the recorded patches or the current settings. Edits and timer live
 * in the draft's module and outlast a test, so the cleanup has to save and drop what is left.
 */
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import type { AppSettings, SettingsPatch } from '../../common/records/settings'
import { applySettings, currentSettings, saveSettings } from '../window/settings'
import { fakeBridge } from '../bridge'
import { currentDraft, editDraft, openDraft, pauseSaving, saveDraftNow } from './draft'
import { editMaskedKey } from './maskedKey'

const stored = {
  nickname: '小满',
  llmApiKey: '••••••1234',
  subjects: ['数学'],
  modelStages: { junior: {} },
  reportPresets: [],
} as unknown as AppSettings

let saves: SettingsPatch[]
/**
 * Closes the newest draft; a test that opens another one has to put its answer here for the
 * cleanup.
 */
let close: () => void
const takeSave = async (patch: SettingsPatch) => {
  saves.push(patch)
  // The answer carries the key masked: 'sk-5678' comes back as six bullets and 5678, while an
  // empty key leaves the stored mask.
  const llmApiKey = patch.llmApiKey ? `••••••${patch.llmApiKey.slice(-4)}` : stored.llmApiKey
  return { ...currentSettings(), ...patch, llmApiKey } as AppSettings
}

beforeEach(() => {
  vi.useFakeTimers()
  saves = []
  fakeBridge({ saveSettings: takeSave })
  applySettings(stored)
  close = openDraft()
})
afterEach(async () => {
  // A test may leave behind a bridge that rejects. With the working one back, closing can save a
  // leftover edit, and only after that success are the edits forgotten.
  fakeBridge({ saveSettings: takeSave })
  close()
  await vi.runAllTimersAsync()
  vi.useRealTimers()
  fakeBridge(null)
})

// The columns are the field's old text, its new text and the key that results. The old mask has
// ten characters, so '••••••1234sk-new' is cut after the tenth and gives 'sk-new'.
test.each([
  ['a first key', '', 'sk-new', 'sk-new'],
  ['the mask replaced', '••••••1234', 'sk-new', 'sk-new'],
  ['pasted behind the mask', '••••••1234', '••••••1234sk-new', 'sk-new'],
  ['a bullet deleted', '••••••1234', '•••••1234', ''],
  ['text inside the mask', '••••••1234', '•••sk-new•••1234', ''],
  ['the end of the mask deleted', '••••••1234', '••••••123', ''],
  ['emptied', '••••••1234', '', ''],
  ['a blank in place of the mask', '••••••1234', ' ', ''],
  ['pasted with blanks around it', '••••••1234', '••••••1234 sk-new ', 'sk-new'],
])('a key field after %s', (_, old, typed, now) => expect(editMaskedKey(old, typed)).toBe(now))

it('writes the whole draft once, after the last keystroke, and nothing without an edit', async () => {
  await vi.advanceTimersByTimeAsync(1000)
  expect(saves).toEqual([])
  for (const nickname of ['大', '大满', '大满儿']) {
    editDraft({ nickname })
    // One millisecond short of the 400 the draft waits: each edit restarts the timer just before
    // it would fire, and the single millisecond after the loop completes the last wait.
    await vi.advanceTimersByTimeAsync(399)
  }
  expect(saves).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  // A save leaves modelStages out, so the expected patch does too.
  const { modelStages: _, ...rest } = stored
  expect(saves).toEqual([{ ...rest, nickname: '大满儿' }])
})

// The second edit sends the whole draft again. The presets survive only because the draft is built
// from the current settings, not from a copy taken at the opening.
it('keeps what another screen saved while the dialog was open', async () => {
  editDraft({ nickname: '大满' })
  await vi.runAllTimersAsync()
  const reportPresets = [{ id: 'r1', label: '口算', question: '口算错在哪？', days: 7, group: '我的' }]
  await saveSettings({ reportPresets })
  editDraft({ subjects: ['数学', '语文'] })
  await vi.runAllTimersAsync()
  expect(currentSettings()).toMatchObject({ nickname: '大满', subjects: ['数学', '语文'], reportPresets })
})

it('keeps a typed key readable in its field after the save, and shows the mask the next time', async () => {
  editDraft({ llmApiKey: 'sk-5678' })
  await vi.runAllTimersAsync()
  expect(currentDraft().llmApiKey).toBe('sk-5678')
  close()
  expect(currentDraft().llmApiKey).toBe('••••••5678')
})

// The first check comes before the clock moves, so the save has to start with the closing itself.
// Running the timers afterwards shows that the cancelled one adds no second save.
it('saves at once when it closes before the timer', async () => {
  editDraft({ nickname: '大满' })
  close()
  expect(saves).toMatchObject([{ nickname: '大满' }])
  await vi.runAllTimersAsync()
  expect(saves).toHaveLength(1)
})

// Both the timer and the closing meet the pause and record nothing, but the edit stays marked as
// unsaved, so resuming starts a new wait.
it('saves after a pause what was changed during it, even if the dialog has closed', async () => {
  const resume = pauseSaving()
  editDraft({ nickname: '大满' })
  await vi.runAllTimersAsync()
  close()
  await vi.runAllTimersAsync()
  expect(saves).toEqual([])
  resume()
  await vi.runAllTimersAsync()
  expect(saves).toMatchObject([{ nickname: '大满' }])
})

// The timer's save and the one on closing both fail. The edit stays marked as unsaved and is
// therefore still in the draft when it opens again.
it('keeps an edit that could not be saved for the next save or the next opening', async () => {
  fakeBridge({ saveSettings: () => Promise.reject(new Error('磁盘满了')) })
  editDraft({ nickname: '大满' })
  await vi.runAllTimersAsync()
  close()
  await vi.runAllTimersAsync()
  close = openDraft()
  expect(currentDraft().nickname).toBe('大满')
  fakeBridge({ saveSettings: takeSave })
  await saveDraftNow()
  expect(currentSettings()?.nickname).toBe('大满')
})
