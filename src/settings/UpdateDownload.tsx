/*
 * Offers one button that first fetches the new version and, once that has succeeded, gives way to
 * the button that installs it. A single state value decides which of the two is drawn, so both
 * steps can't be shown at once. If either step fails, the state returns to the first button and
 * the answer's error appears beneath it.
 */
import { useState } from 'react'
import { downloadUpdate, installUpdate } from '../update/install'
import { Button } from '../ui/controls/Button'
import { Note, Problem } from '../ui/controls/Note'

/** The link to the installer, which stands below. */
export const MANUAL_DOWNLOAD = '下载安装包（手动安装）'

type State = { name: 'none' | 'ready' | 'installing' } | { name: 'downloading'; percent: number }

/** Downloads the new version and waits with its installation until somebody wants the restart. */
export function UpdateDownload() {
  const [state, setState] = useState<State>({ name: 'none' })
  const [problem, setProblem] = useState('')
  const download = async () => {
    setProblem('')
    setState({ name: 'downloading', percent: 0 })
    // Each reported percent replaces the whole state, which redraws the button's text while the
    // call is still awaited.
    const answer = await downloadUpdate((percent) => setState({ name: 'downloading', percent }))
    setState({ name: answer.ok ? 'ready' : 'none' })
    if (!answer.ok) setProblem(answer.error)
  }
  const install = async () => {
    setProblem('')
    setState({ name: 'installing' })
    const answer = await installUpdate(MANUAL_DOWNLOAD)
    // On success the state stays at 'installing', so the button remains busy and can't start a
    // second installation.
    if (answer.ok) return
    // Another try begins with the download, which is still there.
    setState({ name: 'none' })
    setProblem(answer.error)
  }
  // Null means that no download runs. The button compares with null because 0 is a real percent:
  // at 0 it is already disabled and reads 0%.
  const percent = state.name === 'downloading' ? state.percent : null
  return (
    <div data-act="update-auto">
      {state.name === 'ready' || state.name === 'installing' ? (
        <>
          <Button
            look="main"
            data-act="update-install-btn"
            busy={state.name === 'installing'}
            onClick={() => void install()}
          >
            重启软件，完成升级
          </Button>
          <Note tone="right" data-act="update-dl-done">
            下载完成。点上面的按钮重启升级（约半分钟）；不着急的话，继续用现在这版也没问题。
          </Note>
        </>
      ) : (
        <Button
          look="main"
          data-act="update-auto-btn"
          disabled={percent !== null}
          onClick={() => void download()}
        >
          {percent === null ? '下载并自动升级（推荐）' : `正在下载更新… ${percent}%`}
        </Button>
      )}
      {problem && <Problem data-act="update-dl-error">{problem}</Problem>}
    </div>
  )
}
