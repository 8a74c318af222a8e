/*
 * Opens the different kinds of windows: an edit dialog, a confirmation, a stage that fills the
 * window, and a panel that shrinks to a pill. The main component keeps what is open and passes
 * down callbacks that close it again. The confirmation is chosen by a key into a table of
 * questions, and its outcome is written as text beside the buttons. The edit dialog can ask for
 * the delete confirmation while it stays open itself.
 */
import { useState } from 'react'
import { ConfirmDialog } from '../ui/chrome/ConfirmDialog'
import { FLOATING_PILL, MinimizedPill } from '../ui/chrome/MinimizedPill'
import { ModalDialog } from '../ui/chrome/ModalDialog'
import { Overlay } from '../ui/chrome/Overlay'
import { PanelChromeButtons } from '../ui/chrome/PanelChromeButtons'
import { StageHead } from '../ui/chrome/StageHead'
import { useFloatWindowMode, useModalWindowMode } from '../ui/chrome/windowMode'
import { Button } from '../ui/controls/Button'
import { Card } from '../ui/controls/Card'
import { Select } from '../ui/controls/Select'
import { TextArea } from '../ui/controls/TextArea'
import { TextField } from '../ui/controls/TextField'
import { Columns, Line, Section, Stack } from './parts'

/**
 * The keys are the values that ask may take, and the entry is spread onto ConfirmDialog as props,
 * so a new question needs an entry here and a button that sets its key. Fields left out, such as
 * okText in plain, fall to the dialog.
 */
const questions = {
  plain: { title: '切换方式', text: '将清除另一种方式中的内容，确定要切换吗？' },
  danger: {
    title: '删除这份作业？',
    text: '「数学-期末复习卷（三）」和它的 5 张照片会一起删除，删除后找不回来。',
    danger: true,
    okText: '删除',
  },
  checks: {
    title: '手动生成',
    text: '选好要生成的内容，已经有的会重新生成。',
    okText: '开始生成',
    checksTitle: '至少选一项',
    checks: [
      { key: 'map', label: '思维导图' },
      { key: 'preview', label: '知识清单' },
      { key: 'practice', label: '边学边练' },
    ],
  },
}

export function Windows() {
  const [open, setOpen] = useState(false)
  // Cleared by Escape or by the button in the head. The mask handler is empty, so a click on the
  // mask leaves the stage open.
  const [stage, setStage] = useState(false)
  // Null means no question is open. It is independent of open: deleting from the edit dialog sets
  // "danger" here, and after the answer the edit dialog is still there.
  const [ask, setAsk] = useState<keyof typeof questions | null>(null)
  const [answer, setAnswer] = useState('还没有回答')
  // The panel buttons change this mode, and the pill is shown while isMin is true. Restore and
  // close on the pill both bring the panel back, as the panel itself is never removed here.
  const float = useFloatWindowMode()
  return (
    <>
      <Section title="对话框与确认">
        <Line>
          <Button look="main" data-act="open-modal" onClick={() => setOpen(true)}>
            编辑作业
          </Button>
          <Button data-act="ask-plain" onClick={() => setAsk('plain')}>
            普通确认
          </Button>
          <Button data-act="ask-danger" onClick={() => setAsk('danger')}>
            删除确认
          </Button>
          <Button data-act="ask-checks" onClick={() => setAsk('checks')}>
            带选项的确认
          </Button>
          <Button data-act="open-stage" onClick={() => setStage(true)}>
            占满窗口的工作台
          </Button>
          <span data-act="answer">{answer}</span>
        </Line>
      </Section>
      <Section title="浮动面板的窗口按钮">
        <Line>
          <Card>
            <Line>
              <strong>作答第 2 张</strong>
              <PanelChromeButtons
                prefix="photo"
                mode={float.mode}
                onMin={float.toggleMin}
                onMax={float.toggleMax}
                onClose={() => {}}
              />
            </Line>
          </Card>
        </Line>
        {float.isMin && (
          <MinimizedPill
            title="作答第 2 张：数学-期末复习卷（三）"
            className={FLOATING_PILL}
            restoreAct="photo-restore"
            onRestore={float.restore}
            onClose={float.restore}
          />
        )}
      </Section>
      {open && <EditDialog onClose={() => setOpen(false)} onDelete={() => setAsk('danger')} />}
      {stage && (
        <Overlay level="modal" whole aria-label="背诵" onEscape={() => setStage(false)} onMask={() => {}}>
          <StageHead title="背诵《春》第 1～3 段">
            <Button onClick={() => setStage(false)}>结束背诵</Button>
          </StageHead>
        </Overlay>
      )}
      {ask && (
        <ConfirmDialog
          {...questions[ask]}
          onOk={(keys) => {
            // Joins the keys of the ticked options: map and practice give "确定 map、practice". With
            // no keys the text would end in a space, which trim removes, leaving "确定".
            setAnswer(`确定 ${keys.join('、')}`.trim())
            // Takes the dialog away; the answer set just before stays visible. Both updates land
            // in the same render.
            setAsk(null)
          }}
          onCancel={() => {
            // Cancelling reports no keys and overwrites the earlier answer.
            setAnswer('取消')
            setAsk(null)
          }}
        />
      )}
    </>
  )
}

/**
 * Mounted only while it is open, so its fields, which keep their own values, start from their
 * defaults each time. Cancel, save and the window's close all end in onClose, and what was typed
 * is not passed on. Delete calls onDelete without closing.
 */
function EditDialog({ onClose, onDelete }: { onClose: () => void; onDelete: () => void }) {
  // The window mode is held here and handed to ModalDialog whole, so the dialog can both read and
  // change it.
  const state = useModalWindowMode()
  return (
    <ModalDialog
      data-act="edit-dialog"
      title="编辑作业"
      more="12月24日 登记"
      window={state}
      onClose={onClose}
      aside={
        <Button look="plain" data-act="edit-delete" onClick={onDelete}>
          删除
        </Button>
      }
      foot={
        <>
          <Button onClick={onClose}>取消</Button>
          <Button look="main" data-act="edit-save" onClick={onClose}>
            保存
          </Button>
        </>
      }
    >
      <Stack>
        <Columns two>
          <Select label="科目" defaultValue="数学">
            <option>语文</option>
            <option>数学</option>
            <option>英语</option>
          </Select>
          <Select label="类型">
            <option>试卷/练习</option>
            <option>预习</option>
          </Select>
        </Columns>
        <TextField label="标题" data-act="edit-title" defaultValue="期末复习卷（三）" autoFocus />
        <TextArea label="作业内容" placeholder="写下老师布置的内容" />
      </Stack>
    </ModalDialog>
  )
}
