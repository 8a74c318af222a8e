/*
 * Stacks two independent groups, one that copies the data out and one that brings a copy back in.
 * The backup's progress and outcome live in a store outside the component, so they outlast it; the
 * chosen folder and the open question of the import are local and end with it. An import goes
 * through three steps: choose a folder, confirm, start.
 */
import { useEffect, useState } from 'react'
import { bridge, plainMessage } from '../../bridge'
import { Button } from '../../ui/controls/Button'
import { Note, Problem } from '../../ui/controls/Note'
import { Panel } from '../../ui/controls/Panel'
import { Progress } from '../../ui/controls/Progress'
import { Busy } from '../../ui/controls/Spinner'
import { backUp, useBackup, watchBackup } from '../backup'
import { importBackup } from '../importing'
import { Group, Line } from '../Group'

const BACK_UP = '备份我的数据'

export const DataPane = () => (
  <>
    <Backup />
    <Import />
  </>
)

function Backup() {
  // The store is replaced as a whole at each step, so the percent vanishes with the outcome and
  // the bar goes with it. Until the first percent arrives, the busy line stands in for the bar.
  const { running, percent, path, problem } = useBackup()
  // watchBackup answers its own ending, which React calls on unmounting. While this group is
  // mounted the outcome appears here, and no toast repeats it.
  useEffect(watchBackup, [])
  return (
    <Group
      title="数据备份"
      hint="把全部学习数据（作业、错题、对话、照片、知识库、操作日志、运行日志）复制到你选中的文件夹， 生成一个带日期时间的「Pelomi数据备份-…」文件夹。换电脑或重装前备份一份，数据就不会丢。"
    >
      <Line>
        <Button data-act="set-backup" busy={running} onClick={() => void backUp()}>
          {BACK_UP}
        </Button>
        {running && percent === undefined && <Busy>选好文件夹后开始复制，照片多时要等一会儿…</Busy>}
      </Line>
      {percent !== undefined && (
        <Progress
          data-act="set-backup-progress"
          label="正在备份，可以继续用软件，先别退出，也别拔 U 盘"
          value={percent}
          end={`${percent}%`}
        />
      )}
      {path && (
        <Note tone="right" data-act="set-backup-ok">
          已备份到：{path}
        </Note>
      )}
      {problem && <Problem data-act="set-backup-err">备份失败：{problem}</Problem>}
    </Group>
  )
}

function Import() {
  const [folder, setFolder] = useState('')
  const [asking, setAsking] = useState(false)
  const [problem, setProblem] = useState('')
  const pick = async () => {
    setProblem('')
    // A question still open would refer to the earlier folder, so a new choice has to be confirmed
    // again.
    setAsking(false)
    try {
      const path = await bridge.pickDir()
      // An empty answer keeps the folder chosen before.
      if (path) setFolder(path)
    } catch (error) {
      setProblem(plainMessage(error))
    }
  }
  // The question closes before the import starts, so it can't be confirmed a second time
  // meanwhile. importBackup turns a failed bridge call into text and answers an empty string on
  // success, so its result can go straight into the problem, where empty shows nothing.
  const start = async () => {
    setAsking(false)
    setProblem(await importBackup(folder))
  }
  return (
    <Group
      title="数据导入"
      hint={`换电脑或重装后，把之前「${BACK_UP}」生成的文件夹（Pelomi数据备份-…）选进来， 一键覆盖恢复。恢复后应用会立即重新加载，作业、错题、对话、照片、设置全部生效。`}
    >
      <Line>
        <Button data-act="set-import-pick" onClick={() => void pick()}>
          选择备份文件夹
        </Button>
        {folder && (
          <>
            <Button look="main" data-act="set-import" onClick={() => setAsking(true)}>
              导入数据
            </Button>
            <span data-act="set-import-path">已选：{folder}</span>
          </>
        )}
      </Line>
      {asking && (
        <Panel tone="wrong" data-act="set-import-confirm">
          <p>
            确定要用该备份<b>覆盖当前所有数据</b>吗？此操作不可撤销。
          </p>
          <Line>
            <Button look="danger" data-act="set-import-confirm-yes" onClick={() => void start()}>
              确定导入
            </Button>
            <Button data-act="set-import-confirm-no" onClick={() => setAsking(false)}>
              再想想
            </Button>
          </Line>
        </Panel>
      )}
      {problem && <Problem data-act="set-import-err">导入失败：{problem}</Problem>}
    </Group>
  )
}
