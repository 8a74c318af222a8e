import { BUTTONS, tabName } from '../../common/names'
import { useEffect, useState, type ComponentProps } from 'react'
import { useStore } from 'zustand'
import { isDeleted } from '../assignment/actions'
import { useDay } from '../assignment/day'
import { bridge } from '../bridge'
import { Overlay } from '../ui/chrome/Overlay'
import { StageHead } from '../ui/chrome/StageHead'
import { Button } from '../ui/controls/Button'
import { Empty } from '../ui/controls/Empty'
import { single } from '../ui/controls/single'
import { Busy } from '../ui/controls/Spinner'
import { enterFullScreen, leaveFullScreen, useFullScreen } from '../window/fullScreen'
import { MaskStep } from './MaskStep'
import { MiniCard } from './MiniCard'
import type { Workbench } from './openWorkbench'
import { ReadStep } from './ReadStep'
import { EXTRACT_AGAIN, FINISH_EDITING, Recitation } from './Recitation'
import { TextEditor } from './TextEditor'
import styles from './Workbench.module.css'

const nothing = () => {}

/** Learning a text by heart: it is read aloud first, then less and less of it stays in sight. */
export function ReciteWorkbench(props: Workbench & { onClose: () => void }) {
  const { assignment, onScript, onLog, onAsk, onClose } = props
  const [recitation] = useState(
    () =>
      new Recitation({
        stored: assignment.practice?.script,
        content: () => {
          const now = useDay.getState().assignments.find(({ id }) => id === assignment.id)
          return (now ?? assignment).content ?? ''
        },
        onScript,
        onLog,
      }),
  )
  /** Shrunk to the small card. */
  const [away, setAway] = useState(false)
  const { script, step, draft, picking } = useStore(recitation.state)
  const paused = useStore(recitation.run.state, (state) => state.paused)
  const paragraph = script.paragraphs[0]

  useEffect(() => recitation.start(), [recitation])
  useFullScreen()
  useEffect(() => {
    const shrink = () => {
      recitation.pause()
      setAway(true)
    }
    const changed = () => {
      // A film in full screen has nothing to do with it.
      if (document.fullscreenElement === document.documentElement) setAway(false)
      else if (!document.fullscreenElement) shrink()
    }
    document.addEventListener('fullscreenchange', changed)
    const stop = bridge.onWindowAway(shrink)
    return () => {
      document.removeEventListener('fullscreenchange', changed)
      stop()
    }
  }, [recitation])

  useEffect(
    () =>
      useDay.subscribe(({ assignments }) => {
        const { id } = assignment
        // It may lie on another day than the one that is shown.
        if (assignments.some((one) => one.id === id)) return
        void isDeleted(id).then((deleted) => deleted && onClose())
      }),
    [assignment, onClose],
  )

  const leave = () => {
    recitation.pause()
    setAway(true)
    leaveFullScreen()
  }
  const back = async () => {
    await enterFullScreen()
    setAway(false)
    recitation.comeBack()
  }
  const finish = () => {
    recitation.finish()
    onClose()
  }
  const ask = (text: string) => {
    leave()
    onAsk(text)
  }
  const title = assignment.title.trim() || '背诵'
  return (
    <>
      <Overlay
        level="modal"
        whole
        away={away}
        onEscape={leave}
        onMask={nothing}
        data-act="recite-stage"
        data-step={step}
        aria-label={title}
      >
        <StageHead title={title}>
          <span className={styles.scope}>全文一起背</span>
          {picking && paragraph && <Busy>正在挑核心词…</Busy>}
          <span className={styles.space} />
          {(paragraph || draft !== null) && <EditButtons recitation={recitation} />}
          <Button
            look="plain"
            data-act="recite-exit-fs"
            title="退出全屏，缩到右下角；点小卡片可以再全屏"
            onClick={leave}
          >
            退出全屏
          </Button>
          <Button data-act="recite-finish" onClick={finish}>
            {BUTTONS.endRecitation}
          </Button>
        </StageHead>
        <div className={styles.body}>
          {draft !== null ? (
            <TextEditor recitation={recitation} assignmentId={assignment.id} />
          ) : !paragraph ? (
            <Empty
              className={styles.empty}
              title={picking ? '正在找要背的课文…' : '还没找到要背的课文'}
              text={
                picking
                  ? '稍等一下，找到了就放在这里。'
                  : `写上课文，或者只留下要背的那几句，就能开始背。想拍书上的课文，先到「${tabName('content', assignment.type)}」页传照片。`
              }
            >
              <EditButton look={picking ? 'quiet' : 'main'} size="l" recitation={recitation} />
            </Empty>
          ) : step === 'read' ? (
            <ReadStep recitation={recitation} assignment={assignment} paragraph={paragraph} onAsk={ask} />
          ) : (
            <MaskStep recitation={recitation} paragraph={paragraph} />
          )}
          {paused && (
            <div className={styles.paused}>
              <h3>已暂停</h3>
              <p>计时停住了，遮罩还在原位。继续就从这一句接着背。</p>
              <Button look="main" size="l" data-act="recite-resume" onClick={() => recitation.run.resume()}>
                继续背诵
              </Button>
            </div>
          )}
        </div>
      </Overlay>
      {away && <MiniCard onBack={() => void back()} onFinish={finish} />}
    </>
  )
}

type EditButtonProps = Pick<ComponentProps<typeof Button>, 'look' | 'size'> & { recitation: Recitation }

const EditButton = ({ recitation, ...look }: EditButtonProps) => (
  <Button
    {...look}
    data-act="recite-edit-content"
    title="把整篇背诵内容放进大文本框，想怎么改就怎么改"
    onClick={() => recitation.edit()}
  >
    编辑背诵内容
  </Button>
)

function EditButtons({ recitation }: { recitation: Recitation }) {
  const editing = useStore(recitation.state, ({ draft }) => draft !== null)
  const writing = useStore(recitation.editing.state, (state) => state.writing)
  if (!editing) return <EditButton look="plain" recitation={recitation} />
  return (
    <>
      <Button
        look="plain"
        data-act="recite-reextract"
        title="扔掉现在这份稿子，用作业内容原样重新提取一遍"
        onClick={single(() => recitation.extractAgain())}
      >
        {EXTRACT_AGAIN}
      </Button>
      <Button
        look="plain"
        data-act="recite-cancel-edit"
        title="恢复成刚进编辑态时那份稿子（这一轮所有改动全部撤销）"
        onClick={single(() => recitation.leaveEditor())}
      >
        取消编辑
      </Button>
      <Button
        look="main"
        data-act="recite-finish-edit"
        title="把大文本框里的全文存成背诵内容"
        disabled={writing}
        onClick={single(() => recitation.finishEditing())}
      >
        {FINISH_EDITING}
      </Button>
    </>
  )
}
