/** On a slow medium a backup takes minutes, in which the pupil goes on working: it outlives the pane that shows it. */
import { create } from 'zustand'
import { bridge, plainMessage } from '../bridge'
import { showToast } from '../window/toast'

interface BackupState {
  running: boolean
  /** Nothing until a folder is chosen. */
  percent?: number
  path?: string
  problem?: string
}

export const useBackup = create<BackupState>(() => ({ running: false }))

let watchers = 0
/** Whoever shows the outcome says so; answers how to end that. */
export function watchBackup(): () => void {
  watchers++
  return () => void watchers--
}
export function tellUnlessWatched(words: string): void {
  if (watchers === 0) showToast(words)
}

let told: Promise<void> | undefined
export const backUp = (): Promise<void> => (told = run())
/** Ends when the outcome of the last one has been shown. */
export const backupTold = async (): Promise<void> => told

async function run(): Promise<void> {
  const show = (state: BackupState) => useBackup.setState(state, true)
  show({ running: true })
  const stop = bridge.onDataProgress((percent) => show({ running: true, percent }))
  const end = (outcome: { path?: string; problem?: string }, words: string) => {
    show({ running: false, ...outcome })
    tellUnlessWatched(words)
  }
  try {
    const answer = await bridge.backupData()
    if (answer.ok) end({ path: answer.path }, '数据备份做好了')
    else if (answer.canceled) show({ running: false })
    else throw new Error(answer.message || '备份失败')
  } catch (error) {
    const problem = plainMessage(error)
    end({ problem }, `备份失败：${problem}`)
  } finally {
    stop()
  }
}
