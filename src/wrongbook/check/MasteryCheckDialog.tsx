import { useEffect, useId, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { ModalDialog } from '../../ui/chrome/ModalDialog'
import { useModalWindowMode } from '../../ui/chrome/windowMode'
import { TabPanel } from '../../ui/controls/TabPanel'
import { Tabs } from '../../ui/controls/Tabs'
import { useVoiceQuiz } from '../../voice/useVoiceQuiz'
import { onAway } from '../../window/away'
import { askConfirm } from '../../window/overlays'
import type { Shown } from '../openWrongItem'
import { WrongItemName, WrongQuestion } from '../WrongQuestion'
import { OralCheck, oralPassed } from './OralCheck'
import { VoicePane, WRITTEN_TEST } from './VoicePane'
import { isBlank, writtenPassed, WrittenCheck } from './WrittenCheck'
import { WrittenPane } from './WrittenPane'
import styles from './MasteryCheckDialog.module.css'

const TITLE = '过关检测'

type Way = 'written' | 'voice'

const TABS = [
  { value: 'written', label: WRITTEN_TEST, 'data-act': 'mc-tab-written' },
  { value: 'voice', label: '语音测试', 'data-act': 'mc-tab-voice' },
] as const

type MasteryCheckDialogProps = Shown & {
  onPass: () => void
  onClose: () => void
}

/** Before an item counts as mastered the pupil shows that he can do it, in writing or aloud. */
export function MasteryCheckDialog(props: MasteryCheckDialogProps) {
  const { item, stem, whole, photos, onPass, onClose } = props
  const voice = useVoiceQuiz(`mastery:${item.id}`)
  const [written] = useState(() => new WrittenCheck(item, whole))
  const [oral] = useState(() => new OralCheck(item, whole, voice.answers))
  const { phase } = useStore(oral.state)
  const [way, setWay] = useState<Way>('written')
  const window = useModalWindowMode()
  const tabs = useId()
  const done = useRef(false)

  useEffect(() => {
    void written.prepare()
    return () => {
      written.stop()
      oral.stop()
    }
  }, [written, oral])
  useEffect(() => onAway(() => oral.leave()), [oral])

  const pass = () => {
    if (!done.current) onPass()
    done.current = true
    onClose()
  }
  const leave = async () => {
    const answers = written.state.getState()
    const result = writtenPassed(answers)
    const begun = result === undefined && answers.answers.some((answer) => answer.result || !isBlank(answer))
    if (result || oralPassed(oral.state.getState())) {
      const question = {
        title: '已经过关了',
        text: '要把这道题记成「已掌握」吗？',
        okText: '记成已掌握',
        cancelText: '先不记',
      }
      if (await askConfirm(question)) return pass()
    } else if (begun || oral.running) {
      const question = {
        title: '现在离开吗？',
        text: '这次检测还没做完，离开以后要从头再来。',
        okText: '离开',
        cancelText: '接着做',
      }
      if (!(await askConfirm(question))) return
    }
    onClose()
  }

  return (
    <ModalDialog
      title={TITLE}
      window={window}
      pill={{ title: [TITLE, item.question].filter(Boolean).join(' · '), restoreAct: 'mc-restore' }}
      width="xl"
      data-phase={phase}
      data-tab={way}
      className={styles.dialog}
      bodyClass={styles.body}
      more={<WrongItemName {...item} />}
      onClose={() => void leave()}
    >
      <div className={styles.question}>
        <WrongQuestion item={item} stem={stem} photos={photos} act="mc-stage" />
      </div>
      <div className={styles.check}>
        <Tabs
          id={tabs}
          label={TITLE}
          tabs={TABS}
          value={way}
          onValue={(next) => {
            if (next === way) return
            if (way === 'voice') oral.stop()
            setWay(next)
          }}
          className={styles.tabs}
        />
        <TabPanel tabs={tabs} value={way} className={styles.pane}>
          {way === 'written' ? (
            <WrittenPane check={written} onPass={pass} onClose={onClose} />
          ) : (
            <VoicePane check={oral} voice={voice} onPass={pass} onClose={onClose} />
          )}
        </TabPanel>
      </div>
    </ModalDialog>
  )
}
