/** Bringing a backup in. Until the page has loaded anew, nothing of what it remembers may be written. */
import { settingsPlace } from '../../common/names'
import type { ImportReply } from '../../common/records/shell'
import { showOverlay } from '../window/overlays'
import { bridge, plainMessage } from '../bridge'
import { Overlay } from '../ui/chrome/Overlay'
import { Button } from '../ui/controls/Button'
import { Note, Problem } from '../ui/controls/Note'
import { Progress } from '../ui/controls/Progress'
import { Busy } from '../ui/controls/Spinner'
import { pauseSaving } from './draft'
import { Line } from './Group'
import styles from './importing.module.css'

const RELOAD_AFTER_MS = 1200

const BACK = '换回原来的作业'

/** A page that loaded anew would let the pupil work on in what is about to be replaced. */
const keepPage = (event: Event) => event.preventDefault()

/** In the box that is open: a new one would fade in at each percent, and never be seen. */
const show = ({ percent, answer, problem }: ImportingProps) =>
  showOverlay(Importing, { percent, answer, problem }, 'importing')

/** Answers why it was refused; on success the page loads anew. */
export async function importBackup(folder: string): Promise<string> {
  const resume = pauseSaving()
  const close = show({})
  const stop = bridge.onDataProgress((percent) => show({ percent }))
  window.addEventListener('beforeunload', keepPage)
  const answer = await bridge
    .importData(folder)
    .catch((error: unknown) => ({ ok: false as const, message: plainMessage(error), partly: undefined }))
  stop()
  window.removeEventListener('beforeunload', keepPage)
  if (answer.ok) {
    show({ answer })
    if (isAllSaid(answer)) setTimeout(reload, RELOAD_AFTER_MS)
    return ''
  }
  const refused = answer.message || '导入失败'
  if (answer.partly) {
    // What the page knows is out of date, and the application starts anew.
    show({ answer })
    return refused
  }
  close()
  resume()
  return refused
}

/** Nobody has to read anything or to decide. */
const isAllSaid = (answer: ImportReply) => Object.keys(answer).every((key) => ['ok', 'path'].includes(key))

const reload = () => location.reload()

const stay = () => {}

type ImportingProps = { percent?: number; answer?: ImportReply; problem?: string }

/** Lies over the whole page, so that nobody goes on working in data that is about to be replaced. */
const Importing = ({ percent, answer, problem }: ImportingProps) => (
  <Overlay level="update" aria-label="正在导入数据" onEscape={stay} onMask={stay} className={styles.box}>
    {answer ? (
      <Outcome answer={answer} problem={problem} />
    ) : percent === undefined ? (
      <Busy>正在查看备份…</Busy>
    ) : (
      <Progress
        className={styles.progress}
        label="正在导入备份，请不要关闭软件"
        value={percent}
        end={`${percent}%`}
      />
    )}
  </Overlay>
)

function Outcome({ answer, problem }: { answer: ImportReply; problem: string | undefined }) {
  if (!answer.ok) {
    return (
      <Problem data-act="set-import-partly">
        {`备份只进来了一部分：${answer.message}。软件马上会自动重新打开，把剩下的接着导完。`}
      </Problem>
    )
  }
  const { added, untouched, ownSettings, spoiled, replaced } = answer
  if (isAllSaid(answer)) {
    return (
      <Note tone="right" data-act="set-import-ok">
        导入成功，正在重新加载生效…
      </Note>
    )
  }
  return (
    <div className={styles.outcome}>
      <Note tone="right" data-act="set-import-ok">
        {added
          ? `导入成功，这台电脑上多了${added.map((name) => `「${name}」`).join('、')}。要看新用户的作业，请到「${settingsPlace('users')}」切换。`
          : '导入完成。'}
      </Note>
      {untouched?.map((name) => (
        <Note key={name} data-act="set-import-untouched">
          {`「${name}」原来的内容没有动。想换成备份里的，请到「${settingsPlace('users')}」切换到「${name}」，再导入一次。`}
        </Note>
      ))}
      {ownSettings && (
        <Note data-act="set-import-settings">
          这台电脑上还有备份里没有的孩子，所以设置没有换成备份里的，还是原来的。
        </Note>
      )}
      {spoiled && (
        <Note data-act="set-import-spoiled">
          {`备份里有 ${spoiled.length} 个文件已经损坏，没有导入，其余的都导入了：${spoiled.join('、')}`}
        </Note>
      )}
      {replaced && (
        <Note data-act="set-import-replaced">
          {`这台电脑上原来有 ${replaced.count} 份作业，备份里没有，或者没有这么新。想要原来的，请点「${BACK}」。`}
          <br />
          {`以后才想换回，就把这个文件夹当作备份导入：${replaced.path}`}
        </Note>
      )}
      {problem && <Problem>换回失败：{problem}</Problem>}
      <Line>
        <Button look="main" data-act="set-import-reload" onClick={reload}>
          知道了
        </Button>
        {replaced && (
          <Button data-act="set-import-back" onClick={() => void changeBack(answer, replaced.path)}>
            {BACK}
          </Button>
        )}
      </Line>
    </div>
  )
}

async function changeBack(answer: ImportReply, folder: string) {
  const problem = await importBackup(folder)
  // Either way this page has to load anew.
  if (problem) show({ answer, problem })
  else reload()
}
