import { useStore } from 'zustand'
import { TextArea } from '../ui/controls/TextArea'
import { EditByVoice } from '../voice/EditByVoice'
import { FINISH_EDITING, type Recitation } from './Recitation'
import styles from './Workbench.module.css'

const BY_VOICE = 'AI 帮我编辑'

type TextEditorProps = { recitation: Recitation; assignmentId: string }

/** The whole text in one large field, changed by hand or by talking. */
export function TextEditor({ recitation, assignmentId }: TextEditorProps) {
  const { draft, draftProblem } = useStore(recitation.state)
  const writing = useStore(recitation.editing.state, (state) => state.writing)
  const paused = useStore(recitation.run.state, (state) => state.paused)
  return (
    <div className={styles.editor}>
      <EditByVoice
        editing={recitation.editing}
        voiceKey={`recite-ai:${assignmentId}`}
        prefix="recite"
        tapeAct="recite-ai-tape"
        begin={BY_VOICE}
        end={`结束 ${BY_VOICE}`}
        title="开口说要怎么改（例如：只留诗的标题、诗人和正文，序号角标都去掉），模型会直接改下面的全文"
        hint="还没有听到你说的话。接通后，你说一句，这里就写一句。"
        quiet
        away={paused}
        className={styles.talk}
      />
      <div className={styles.draft}>
        <TextArea
          aria-label="背诵内容"
          data-act="recite-editor-area"
          spellCheck={false}
          placeholder="这里就是要背的内容，可以直接改字、删行、补行。"
          error={draftProblem}
          // What is typed while the text is being rewritten would be lost.
          readOnly={writing}
          className={styles.area}
          value={draft ?? ''}
          onValue={(text) => recitation.write(text)}
        />
        <p className={styles.hint}>
          {`只留下要背的：不用背的字删掉，缺的写进来；也可以点上面「${BY_VOICE}」说一句。改完点右上角「${FINISH_EDITING}」。`}
        </p>
      </div>
    </div>
  )
}
