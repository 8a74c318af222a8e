/*
 * Shows the settings as a dialog with a list of categories and the pane of the chosen one. The
 * panes are mounted only once the settings have been read; until then there is a spinner or the
 * reason why reading failed. The draft is opened with the dialog, and a problem with saving it is
 * shown below whichever pane is open.
 */
import { useEffect, useState } from 'react'
import { useSettings, useSettingsProblem } from '../window/settings'
import { useDialogDrag } from '../ui/chrome/dialogDrag'
import { ModalDialog } from '../ui/chrome/ModalDialog'
import { useModalWindowMode } from '../ui/chrome/windowMode'
import { Badge } from '../ui/controls/Badge'
import { Problem } from '../ui/controls/Note'
import { Busy } from '../ui/controls/Spinner'
import { ErrorBoundary } from '../ui/errors/ErrorBoundary'
import { SETTINGS_CATEGORIES } from './categories'
import { openDraft, useSaveProblem } from './draft'
import { useChatKeyMissing } from './serviceKeys'
import styles from './SettingsDialog.module.css'

export function SettingsDialog({ category, onClose }: { category: string; onClose: () => void }) {
  const window = useModalWindowMode()
  // The dialog can be dragged only while its window mode is normal.
  const { head, style } = useDialogDrag(window.mode === 'normal')
  const ready = useSettings((settings) => settings !== undefined)
  // Runs after the dialog is mounted. If openDraft returns a cleanup, React calls it on closing,
  // after layout cleanups such as the one in which AddRow hands on a name still being typed.
  useEffect(openDraft, [])
  return (
    <ModalDialog
      title="设置"
      window={window}
      onClose={onClose}
      width="xl"
      more="改动会自动保存"
      head={{ ...head, className: styles.head }}
      style={style}
      className={styles.dialog}
      bodyClass={styles.body}
      data-act="settings-dialog"
    >
      {ready ? <Categories first={category} /> : <Loading />}
    </ModalDialog>
  )
}

/**
 * Every pane stays mounted and is merely hidden, so text typed in one survives a change of
 * category and a running connection test can finish out of sight. Panes that must act on being
 * looked at go by shown. Each has its own error boundary, so one that fails to render leaves the
 * others usable.
 */
function Categories({ first }: { first: string }) {
  // The wanted category counts only at mounting; a key that isn't in the list opens 'users'.
  const [chosen, choose] = useState(() =>
    SETTINGS_CATEGORIES.some(({ key }) => key === first) ? first : 'users',
  )
  const keyMissing = useChatKeyMissing()
  const problem = useSaveProblem()
  return (
    <>
      <nav aria-label="设置分类" data-act="settings-nav" className={styles.nav}>
        {SETTINGS_CATEGORIES.map(({ key, label, icon: Icon }) => (
          <button
            key={key}
            type="button"
            data-act={`nav-set-${key}`}
            aria-current={key === chosen ? 'page' : undefined}
            className={styles.category}
            onClick={() => choose(key)}
          >
            <Icon aria-hidden />
            <span>{label}</span>
            {key === 'keys' && keyMissing && <Badge tone="star">待填写</Badge>}
          </button>
        ))}
      </nav>
      <div className={styles.main}>
        {SETTINGS_CATEGORIES.map(({ key, label, Pane }) => (
          <div key={key} data-cat={key} hidden={key !== chosen} className={styles.pane}>
            <ErrorBoundary where={label}>
              <Pane shown={key === chosen} />
            </ErrorBoundary>
          </div>
        ))}
        {problem && (
          <Problem data-act="settings-problem" className={styles.problem}>
            {problem}
          </Problem>
        )}
      </div>
    </>
  )
}

function Loading() {
  const problem = useSettingsProblem()
  return (
    <div className={styles.loading}>
      {problem ? <Problem>{problem}</Problem> : <Busy>正在读取设置…</Busy>}
    </div>
  )
}
