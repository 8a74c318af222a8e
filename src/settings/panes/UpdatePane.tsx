/*
 * Shows whether a newer version exists and what has been installed so far. Choosing the category
 * mounts `Updates`, which checks at once; its button asks again. Two counters drive this: `checks`
 * is raised to ask, the effect calls the bridge, and `checked` catches up when the call settles.
 * `Answer` then shows an error, a new version with its download, or that the current one is the
 * latest. The installation records are read independently of the check.
 */
import { settingsPlace } from '../../../common/names'
import { useEffect, useState } from 'react'
import type { UpdateCheckResult } from '../../../common/records/shell'
import { dateTimeToSecond } from '../../../common/time/labels'
import { bridge } from '../../bridge'
import { useReading } from '../../window/keepReading'
import { Badge } from '../../ui/controls/Badge'
import { Button } from '../../ui/controls/Button'
import { Note, Problem } from '../../ui/controls/Note'
import { Busy } from '../../ui/controls/Spinner'
import type { PaneProps } from '../categories'
import { Group, Line } from '../Group'
import { MANUAL_DOWNLOAD, UpdateDownload } from '../UpdateDownload'
import styles from './UpdatePane.module.css'

/** Looks anew each time the category is chosen. */
export const UpdatePane = ({ shown }: PaneProps) => shown && <Updates />

function Updates() {
  // Starting at 1 against 0 counts a first check as already asked for, so the first render shows
  // the spinner and a disabled button. A press makes it 2 against 1, and once that call settles
  // both are 2.
  const [checks, setChecks] = useState(1)
  const [checked, setChecked] = useState(0)
  const [answer, setAnswer] = useState<UpdateCheckResult>()
  const { value: records, problem } = useReading('安装记录', () => bridge.loadInstallRecords())
  const checking = checked < checks
  useEffect(() => {
    const end = () => setChecked(checks)
    // `end` is given for both outcomes, so a rejected call ends the waiting too. `setAnswer` is
    // skipped then: after a failed first check the hint to press the button appears, after a later
    // one the previous answer returns.
    bridge.checkForUpdate().then(setAnswer).then(end, end)
  }, [checks])
  // The records are turned round with `toReversed`, which copies. Reversing in place would flip
  // the array held by the reading again at each render.
  return (
    <>
      <Group title="检查更新" data-act="update-top">
        {checking ? (
          <Busy>正在检查更新…</Busy>
        ) : answer ? (
          <Answer {...answer} />
        ) : (
          <p>点击下方按钮检查更新。</p>
        )}
        <Line>
          <Button data-act="update-check-btn" disabled={checking} onClick={() => setChecks(checks + 1)}>
            {checking ? '检查中…' : '立即检查更新'}
          </Button>
        </Line>
      </Group>
      <Group title="安装记录" data-act="update-records">
        {!records?.length ? (
          <p>{problem || (records ? '暂无安装记录' : '正在读取…')}</p>
        ) : (
          <ul>
            {records.toReversed().map(({ ts, version, action }) => (
              <li key={`${ts} ${version}`} data-act="update-record-row" className={styles.record}>
                <span>{dateTimeToSecond(ts)}</span>
                <b>v{version}</b>
                <span>{action === 'install' ? '首次安装' : '版本更新'}</span>
              </li>
            ))}
          </ul>
        )}
      </Group>
    </>
  )
}

/**
 * `error` is tested before `hasUpdate`, so a result carrying both shows the error and offers no
 * download.
 */
function Answer({ currentVersion, error, hasUpdate, ...found }: UpdateCheckResult) {
  return (
    <>
      <p>
        当前版本：<b data-act="update-current">{currentVersion}</b>
      </p>
      {error ? (
        <Problem data-act="update-error">{error}</Problem>
      ) : hasUpdate ? (
        <div data-act="update-new" className={styles.found}>
          <Line>
            <span>
              最新版本：<b>{found.latestVersion}</b>
            </span>
            <Badge tone="accent">有新版本</Badge>
            {found.releaseDate && <span>发布日期：{found.releaseDate}</span>}
          </Line>
          {found.releaseNotes && (
            <pre data-act="update-notes" className={styles.notes}>
              {found.releaseNotes}
            </pre>
          )}
          <UpdateDownload />
          {found.downloadUrl && (
            <a data-act="update-download" href={found.downloadUrl} target="_blank" rel="noreferrer">
              {MANUAL_DOWNLOAD}
            </a>
          )}
        </div>
      ) : (
        <Note tone="right" data-act="update-latest">
          已是最新版本
        </Note>
      )}
      <p className={styles.tip}>{`建议安装新版本之前，先备份数据（${settingsPlace('data')}）。`}</p>
    </>
  )
}
