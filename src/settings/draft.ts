/**
 * What the settings dialog changes. There is no save button: a draft, which is the current settings with the edits of
 * this dialog over them, is saved a moment after the last edit. Whatever else is changed meanwhile, by the camera
 * dialog or the learning report, is thereby in every save.
 */
import { create } from 'zustand'
import type { AppSettings, ModelSlots } from '../../common/records/settings'
import { currentSettings, saveSettings, useSettings } from '../window/settings'
import { showToast } from '../window/toast'
import { plainMessage } from '../bridge'
import { isSavingPaused, pauseSaves } from '../window/savingPause'

const SAVE_AFTER_MS = 400

type Edits = Partial<Omit<AppSettings, 'modelStages'>>

const useEdits = create<{ edits: Edits; problem: string }>(() => ({ edits: {}, problem: '' }))

let open = false
let unsaved = false
let timer: ReturnType<typeof setTimeout> | undefined

/** The dialog shows its controls only once there are settings. */
export const currentDraft = (): AppSettings => ({ ...currentSettings()!, ...useEdits.getState().edits })

/** `pick` answers a part of the draft as it stands there, never something made anew. */
export function useDraft<T>(pick: (draft: AppSettings) => T): T {
  useEdits(() => pick(currentDraft()))
  return useSettings(() => pick(currentDraft()))
}

/** Why the last save failed. */
export const useSaveProblem = (): string => useEdits(({ problem }) => problem)
export const clearSaveProblem = () => useEdits.setState({ problem: '' })

export function editDraft(patch: Edits): void {
  useEdits.setState(({ edits }) => ({ edits: { ...edits, ...patch } }))
  unsaved = true
  saveSoon()
}

export const editModels = (patch: Partial<ModelSlots>) =>
  editDraft({ models: { ...currentDraft().models, ...patch } })

function saveSoon() {
  clearTimeout(timer)
  timer = setTimeout(() => void autosave(), SAVE_AFTER_MS)
}

async function autosave() {
  if (isSavingPaused()) return
  try {
    await saveDraftNow()
  } catch (error) {
    const problem = `保存失败：${plainMessage(error)}`
    useEdits.setState({ problem })
    if (!open) showToast(`设置${problem}。打开设置再改一次就会重新保存。`)
  }
}

/** Saves what is shown, for steps of the main process that work on the stored settings. */
export async function saveDraftNow(): Promise<AppSettings> {
  clearTimeout(timer)
  const { modelStages: _, ...draft } = currentDraft()
  unsaved = false
  try {
    const saved = await saveSettings(draft)
    clearSaveProblem()
    forgetSaved()
    return saved
  } catch (error) {
    unsaved = true
    throw error
  }
}

export async function saveUnsaved(): Promise<void> {
  if (unsaved) await saveDraftNow()
}

/** Nothing is saved by itself until the answered function is called; then what has waited is. */
export function pauseSaving(): () => void {
  const goOn = pauseSaves()
  return () => {
    goOn()
    if (unsaved) saveSoon()
  }
}

/** Edits outlive their save while the dialog is open: a key just typed must not turn into its mask under the cursor. */
function forgetSaved() {
  if (!open && !unsaved) useEdits.setState({ edits: {} })
}

/** Answers the function that closes the draft. Edits that could not be saved are there again the next time. */
export function openDraft(): () => void {
  open = true
  return () => {
    open = false
    clearTimeout(timer)
    if (unsaved) void autosave()
    else forgetSaved()
  }
}
