import { useStore } from 'zustand'
import { TextArea } from '../ui/controls/TextArea'
import { EditByVoice } from '../voice/EditByVoice'
import type { Registration } from './registration'
import styles from './VoiceWay.module.css'

/** The pupil says what the homework is, and the text is written and changed as he says. */
export function VoiceWay({ form, keyType }: { form: Registration; keyType: string }) {
  const { content, error } = useStore(form.state)
  const { notice, writing } = useStore(form.editing.state)
  // Once the event is over, the text has what was pasted, and the form knows the field that the pupil has turned to.
  const nameSoon = () => void setTimeout(() => form.nameWritten())
  return (
    <div className={styles.halves}>
      <EditByVoice
        editing={form.editing}
        voiceKey={`recite-ai:register:${keyType}`}
        prefix="rv"
        begin="开启AI对话，生成作业内容"
        end="结束与 AI 对话"
        title="开口说要怎么整理，大模型直接改这段作业内容"
        hint="试试这样说：“背诵沁园春·长沙”、“预习第5单元 here and now”、“预习山地回忆，标出陌生字”。"
        head={{
          'data-act': 'rv-right-head',
          'data-inline-msg': error || notice,
          'data-inline-err': error ? '1' : '0',
        }}
      />
      <TextArea
        label="作业内容"
        data-act="rv-content"
        spellCheck={false}
        placeholder="你说的内容会写在这里。也可以自己打字，或者把班级群里的作业粘贴到这里。"
        className={styles.content}
        // What is typed while the text is being rewritten would be lost.
        readOnly={writing}
        value={content}
        onValue={(text) => form.setContent(text)}
        onBlur={nameSoon}
        onPaste={nameSoon}
      />
    </div>
  )
}
