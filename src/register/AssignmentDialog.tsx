import { Camera, X } from 'lucide-react'
import { useRef, useState } from 'react'
import { takePhotos } from '../camera/takePhotos'
import { isRecognised } from '../../common/assignment/recognised'
import { resolveAutoExec } from '../../common/assignment/types'
import type { Assignment, AssignmentPatch } from '../../common/records/assignment'
import { showProblem } from '../window/overlays'
import { settingsThere } from '../window/settings'
import { applyAssignmentPatch } from '../assignment/actions'
import { currentDictionary } from '../assignment/dictionary'
import { capPhotos, MAX_ASSIGNMENT_PHOTOS } from '../assignment/display'
import { saveEditedPhotos } from '../assignment/photos'
import { saveAssignment, saveFailed } from '../assignment/save'
import { bridge, canUse } from '../bridge'
import { useDay } from '../assignment/day'
import { ModalDialog } from '../ui/chrome/ModalDialog'
import { useModalWindowMode } from '../ui/chrome/windowMode'
import { Button, IconButton } from '../ui/controls/Button'
import { single } from '../ui/controls/single'
import { Busy } from '../ui/controls/Spinner'
import { TextField } from '../ui/controls/TextField'
import { leaveWork } from './leaveWork'
import { PhotoGrid, PhotoTile } from './PhotoTile'
import { viewPhotos } from './photoTools'
import { SubjectPicker, TypePicker } from './pickers'
import styles from './AssignmentDialog.module.css'

type AssignmentDialogProps = {
  /** The assignment to edit; without one the dialog creates one. */
  initial?: Assignment
  prefill?: Partial<Assignment>
  onClose: () => void
}

/** What an assignment is called and which photos it begins with. */
export function AssignmentDialog({ onClose, ...props }: AssignmentDialogProps) {
  const window = useModalWindowMode()
  // Changes count from what the pupil began with, also when the homework has changed and he asks for the dialog again.
  const [{ initial, prefill }] = useState(props)
  const date = useDay((state) => state.date)
  const given = initial ?? prefill
  const [opened] = useState(() => {
    const { subjects, types } = currentDictionary()
    return {
      subject: given?.subject ?? subjects[0] ?? '',
      type: given?.type ?? types[0]?.id ?? 'other',
      title: given?.title ?? '',
      before: given?.images?.before ?? [],
    }
  })
  const [subject, setSubject] = useState(opened.subject)
  const [type, setType] = useState(opened.type)
  const [title, setTitle] = useState(opened.title)
  const [before, setBefore] = useState<readonly string[]>(opened.before)
  const [recognising, setRecognising] = useState(false)
  const [saving, setSaving] = useState(false)
  /** Fields that a recognition leaves alone, also one that began before they were filled in. */
  const chosen = useRef({ subject: !!given?.subject, title: !!given?.title })

  // Homework that was registered without a subject can be corrected in everything else.
  const ready = subject.trim() !== '' || (!!initial && !opened.subject)
  const full = before.length >= MAX_ASSIGNMENT_PHOTOS
  const label = `${title || '作业'} 作前照片`
  const changed =
    subject !== opened.subject || type !== opened.type || title !== opened.title || before !== opened.before

  const fillFrom = async (photos: readonly string[]) => {
    if (initial || (chosen.current.subject && chosen.current.title) || !canUse('classifyPhotos')) return
    setRecognising(true)
    const groups = await bridge.classifyPhotos([...photos], { isOne: true }).catch(() => [])
    const group = groups.find(isRecognised)
    if (group?.subject && !chosen.current.subject) setSubject(group.subject)
    if (group?.title && !chosen.current.title) setTitle(group.title)
    setRecognising(false)
  }
  const capture = async () => {
    const names = await takePhotos({ max: MAX_ASSIGNMENT_PHOTOS - before.length, actPrefix: 'assigncap' })
    const accepted = capPhotos(before, names)
    if (accepted.length < names.length)
      void showProblem(`最多 ${MAX_ASSIGNMENT_PHOTOS} 张——这次只收了前 ${accepted.length} 张，多的没存`)
    if (accepted.length === 0) return
    const next = [...before, ...accepted]
    setBefore(next)
    await fillFrom(next)
  }

  const update = async (stored: Assignment) => {
    const patch: AssignmentPatch = {}
    if (subject !== opened.subject) patch.subject = subject.trim()
    if (title !== opened.title) patch.title = title.trim()
    if (type !== opened.type) patch.type = type
    if (before === opened.before) return applyAssignmentPatch(stored.id, patch, saveFailed)
    try {
      return await saveEditedPhotos(stored, before, patch, saveFailed)
    } catch (error) {
      saveFailed(error)
      return false
    }
  }
  const create = async () =>
    saveAssignment({
      subject: subject.trim(),
      title: title.trim(),
      type,
      description: prefill?.description?.trim() ?? '',
      content: prefill?.content?.trim() ?? '',
      images: { before: [...before], after: prefill?.images?.after ?? [] },
      autoExec: resolveAutoExec(undefined, await settingsThere()),
    })
  const submit = async () => {
    if (!ready || saving) return
    setSaving(true)
    const saved = !changed && initial ? true : await (initial ? update(initial) : create())
    setSaving(false)
    if (saved) onClose()
  }

  return (
    <ModalDialog
      title={initial ? '编辑作业' : '新建作业'}
      window={window}
      more={date}
      onClose={() => void leaveWork(changed, onClose, saving)}
      saving={saving}
      bodyClass={styles.body}
      foot={
        <>
          <Button disabled={saving} onClick={onClose}>
            取消
          </Button>
          <Button
            look="main"
            busy={saving}
            disabled={!ready}
            title={ready ? undefined : '请先填科目'}
            onClick={() => void submit()}
          >
            {initial ? '保存' : '创建'}
          </Button>
        </>
      }
    >
      {recognising && <Busy data-act="assign-recognizing">正在识别照片的科目和标题…</Busy>}
      <div className={styles.names}>
        <SubjectPicker
          label="科目"
          value={subject}
          onValue={(next) => {
            chosen.current.subject = true
            setSubject(next)
          }}
        />
        <TypePicker label="类型" value={type} onValue={setType} />
        <TextField
          label="标题"
          placeholder="如：第三单元测试卷"
          data-first-focus
          value={title}
          onValue={(next) => {
            chosen.current.title = true
            setTitle(next)
          }}
          onEnter={() => void submit()}
        />
      </div>
      <section className={styles.photos}>
        <h3>作前照片</h3>
        {before.length > 0 && (
          <PhotoGrid data-row="before">
            {before.map((name, index) => (
              <PhotoTile
                key={`${index} ${name}`}
                name={name}
                act={`before-photo-${index}`}
                alt={`${label} 第 ${index + 1} 张`}
                onView={() => viewPhotos(before, index, label)}
                corner={
                  <IconButton
                    size="s"
                    data-act={`del-before-${index}`}
                    label="移除这张"
                    onClick={single(() => setBefore(before.filter((_, at) => at !== index)))}
                  >
                    <X aria-hidden />
                  </IconButton>
                }
              />
            ))}
          </PhotoGrid>
        )}
        <Button
          data-act="capture-before"
          icon={<Camera aria-hidden size={18} />}
          disabled={full}
          title={
            full
              ? `最多 ${MAX_ASSIGNMENT_PHOTOS} 张`
              : `最多 ${MAX_ASSIGNMENT_PHOTOS} 张，已选 ${before.length} 张`
          }
          onClick={() => void capture()}
        >
          拍照上传
        </Button>
      </section>
    </ModalDialog>
  )
}
