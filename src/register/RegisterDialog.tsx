import { Camera, Mic } from 'lucide-react'
import { useId, useState } from 'react'
import { useStore } from 'zustand'
import { useDay } from '../assignment/day'
import { useIsCheckedByItself } from '../assignment/features'
import { askConfirm } from '../window/overlays'
import { ModalDialog } from '../ui/chrome/ModalDialog'
import { Button } from '../ui/controls/Button'
import { Checkbox } from '../ui/controls/Checkbox'
import { Problem } from '../ui/controls/Note'
import { Busy } from '../ui/controls/Spinner'
import { TabPanel } from '../ui/controls/TabPanel'
import { Tabs } from '../ui/controls/Tabs'
import { TextField } from '../ui/controls/TextField'
import { leaveWork } from './leaveWork'
import { PhotoWay } from './PhotoWay'
import { SubjectPicker, TypePicker } from './pickers'
import { registeredOn } from './registeredOn'
import { AI_WAY, doneBoxLabel, Registration, type Field, type Way } from './registration'
import { VoiceWay } from './VoiceWay'
import styles from './RegisterDialog.module.css'

type RegisterDialogProps = { type: string; way: Way; onClose: () => void }

/** Registers one homework, from its photos or from what the pupil says. */
export function RegisterDialog({ type, way: first, onClose }: RegisterDialogProps) {
  const [form] = useState(() => new Registration(type, first))
  const state = useStore(form.state)
  const { way, photos, reading, submitting } = state
  const writing = useStore(form.editing.state, (editing) => editing.writing)
  const day = useDay(({ date }) => date)
  const tabs = useId()
  const checked = useIsCheckedByItself(state.type)

  const leave = () => leaveWork(form.hasWork, onClose, submitting)
  const field = (name: Field) => ({
    value: state[name],
    onValue: (value: string) => form.set(name, value),
    onFocus: () => form.enter(name),
    onBlur: () => form.enter(),
  })
  const submit = async () => {
    if (await form.submit()) onClose()
  }
  const choose = async (next: Way) => {
    if (next === way) return
    const text = '将清除另一种方式中的内容，确定要切换吗？'
    if (!form.hasWork || (await askConfirm({ title: '切换方式', text }))) form.switchWay(next)
  }

  return (
    <ModalDialog
      data-act="voice-dialog"
      title="登记作业"
      width="l"
      more={registeredOn(day, photos.length)}
      onClose={leave}
      saving={submitting}
      bodyClass={styles.body}
      aside={
        <Checkbox
          row={{ 'data-act': 'rv-as-done' }}
          data-act="rv-as-done-check"
          label={doneBoxLabel(checked && way === 'photo')}
          checked={state.asDone}
          onValue={(done) => form.setDone(done)}
        />
      }
      foot={
        <>
          <Button disabled={submitting} onClick={onClose}>
            取消
          </Button>
          <Button
            look={form.hasWork ? 'main' : 'quiet'}
            data-act="voice-done"
            busy={submitting}
            disabled={reading || writing}
            title={reading ? '照片认好就能提交' : writing ? '内容写好就能提交' : undefined}
            onClick={() => void submit()}
          >
            提交登记
          </Button>
        </>
      }
    >
      <Tabs
        id={tabs}
        label="登记的方式"
        data-act="voice-tabs"
        tabs={[
          {
            value: 'photo',
            label: '方式1：上传作业照片',
            icon: <Camera aria-hidden size={18} />,
            'data-act': 'rv-tab-photo',
            'data-active': way === 'photo' ? '1' : '0',
          },
          {
            value: 'ai',
            label: AI_WAY,
            icon: <Mic aria-hidden size={18} />,
            'data-act': 'rv-tab-ai',
            'data-active': way === 'ai' ? '1' : '0',
          },
        ]}
        value={way}
        onValue={(next) => void choose(next)}
      />
      {state.submitError && <Problem data-act="rv-submit-err">{state.submitError}</Problem>}
      <TabPanel
        tabs={tabs}
        value={way}
        data-act={way === 'photo' ? 'rv-panel-photo' : 'rv-panel-ai'}
        className={styles.panel}
      >
        {way === 'photo' ? <PhotoWay form={form} /> : <VoiceWay form={form} keyType={type} />}
      </TabPanel>
      <fieldset data-act="voice-info-row" className={styles.info}>
        <legend>
          作业信息（自动填入）
          {state.naming && (
            <Busy data-act="rv-naming">正在读作业内容，这几项可能还会变。不用等，可以直接提交。</Busy>
          )}
        </legend>
        <SubjectPicker label="科目" none="未选" {...field('subject')} />
        <TextField
          label="标题"
          data-act="assign-title-input"
          {...field('title')}
          onEnter={() => void submit()}
        />
        <TypePicker
          label="类型"
          none="未选"
          title="上传作业照片后自动识别，也可以自己选"
          {...field('type')}
        />
      </fieldset>
    </ModalDialog>
  )
}
