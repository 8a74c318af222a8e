/*
 * Shows how progress, results, failures and hints look, including a component that fails while
 * rendering. Two buttons start the two kinds of message: a note kept by a hook in this component,
 * and a toast whose text is read from a store outside it. Each message is drawn only while its
 * text is set. The failing component comes last, inside an error boundary, so its error does not
 * take down the sections above.
 */
import { showToast, useToast } from '../window/toast'
import { Button } from '../ui/controls/Button'
import { Note, Problem } from '../ui/controls/Note'
import { Panel } from '../ui/controls/Panel'
import { Progress } from '../ui/controls/Progress'
import { Skeleton } from '../ui/controls/Skeleton'
import { Busy } from '../ui/controls/Spinner'
import { Toast } from '../ui/controls/Toast'
import { useNote } from '../ui/controls/useTimed'
import { ErrorBoundary } from '../ui/errors/ErrorBoundary'
import { Columns, Line, Section, Stack } from './parts'

/**
 * Declared as never because it does not return, which still counts as a valid component type.
 */
const Broken = (): never => {
  // Thrown during render, since an error boundary catches errors from rendering but not from event
  // handlers.
  throw new Error('这道题的解析读不出来')
}

/**
 * One progress bar gets null instead of a number, for work whose share is not known, while the
 * others get 50 and 100. The last panel has no tone, so it shows the control's own default beside
 * the four named tones.
 */
export function States() {
  // The note appears right under the button that caused it, and the hook alone decides what the
  // text is at each render.
  const [note, showNote] = useNote()
  // Selects the text from the store. The button calls showToast from the same module instead of
  // setting state here, so the message reaches this page through the store.
  const toast = useToast((state) => state.text)
  return (
    <>
      <Section title="进度">
        <Columns>
          <Progress label="分析·读图 2/4" value={50} end="50%" />
          <Progress
            label="正在连接服务，第一次会慢一些，请不要关闭这个窗口"
            value={null}
            end={
              <Button size="s" look="plain">
                停止
              </Button>
            }
          />
          <Progress label="已经传完" value={100} end="100%" />
          <Busy>正在识别照片的科目和标题…</Busy>
          <Skeleton />
          <Skeleton lines={1} />
        </Columns>
      </Section>
      <Section title="结果与失败，说在发生的地方">
        <Columns>
          <Stack>
            <Line>
              <Button data-act="show-note" onClick={() => showNote('昵称已设为「小明」')}>
                保存昵称
              </Button>
              <Button
                data-act="show-toast"
                onClick={() => showToast('家长发来文件「周末练习.pdf」，到「发文件」页查看、下载或打印')}
              >
                弹出提示
              </Button>
            </Line>
            {note && <Note tone="right">{note}</Note>}
          </Stack>
          <Note>当前：左右镜像 · 旋转 90°</Note>
          <Problem>没能开始批改：这份作业还没有上传答后的照片，先到「提交」页拍一张再试。</Problem>
        </Columns>
        {toast && <Toast data-act="toast">{toast}</Toast>}
      </Section>
      <Section title="正文里的提示块">
        <Columns two>
          <Panel tone="wrong">
            <strong>少了一个根</strong>
            因式分解得到 (x − 2)(x − 3) = 0，只让第一个括号等于 0，漏掉了第二个。
          </Panel>
          <Panel tone="right">
            <strong>想一想</strong>
            两个数相乘等于 0，其中哪些可能是 0？把每一种情况都写出来，再代回原式检验。
          </Panel>
          <Panel tone="star">
            <strong>还差 2 颗星</strong>
            再完成一份作业，就能抽一次奖。
          </Panel>
          <Panel tone="accent">
            <strong>小提示</strong>
            做完一题就拍一张，批改会更快。
          </Panel>
          <Panel>
            <strong>题目</strong>
            解方程 x² − 5x + 6 = 0
          </Panel>
        </Columns>
      </Section>
      <ErrorBoundary where="控件页">
        <Broken />
      </ErrorBoundary>
    </>
  )
}
