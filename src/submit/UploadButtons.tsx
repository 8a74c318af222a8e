/*
 * Shows the buttons for handing in photos, recordings and files, and one that sends the photos to
 * the parents. The type's features decide which kinds appear; a closed assignment or a reached
 * limit disables them. Photos go to the capture window, recordings to the record dialog, and other
 * files through a hidden input to upload. Recordings and files meet again in handInFile, and both
 * report under the assignment's id in the submit notes.
 */
import { BUTTONS } from '../../common/names'
import { Camera, FileUp, Mic, Send, Video } from 'lucide-react'
import { useRef } from 'react'
import { late } from '../ui/late'
import type { Assignment } from '../../common/records/assignment'
import { showOverlay } from '../window/overlays'
import { MAX_ASSIGNMENT_PHOTOS } from '../assignment/display'
import {
  featureEntryOf,
  isIndispensable,
  resolveTypeFeature,
  sendParentFor,
  type TypeFeatures,
} from '../assignment/features'
import { keptPhotos } from '../assignment/photos'
import { isClosed } from '../assignment/records'
import { defaultUploadKinds, UPLOAD_KINDS, type UploadKind } from '../assignment/uploadKinds'
import { openPhotoCapture } from '../register/openRegistration'
import { Button } from '../ui/controls/Button'
import { takeLostFocus } from '../ui/layers/useFocusInside'
import { formatFileSize, FULL, handInFile, MAX_SUBMIT_FILES, uploadKindOf } from './attachments'
import type { ClipKind } from './ClipRecorder'
import { noted, useSubmitNotes } from './notes'
import { sendToParents, useSending } from './sendToParents'
import styles from './SubmitPane.module.css'

/**
 * Loaded by a dynamic import, so the dialog's code isn't part of this module's static imports.
 */
const RecordDialog = late(async () => (await import('./RecordDialog')).RecordDialog)

const TITLES: Readonly<Record<UploadKind, string>> = {
  capture: '用摄像头拍作答照片（全屏、所见即所得）',
  audio: '打开录制窗口，录一段语音交上来（也可选择本地音频文件）',
  video: '打开录制窗口，录一段视频交上来（也可选择本地视频文件）',
  doc: '交其它任何文件（文档、压缩包…都行）',
}
const ICONS = { capture: Camera, audio: Mic, video: Video, doc: FileUp }
const LOCKED = `这份作业已确认完成——先「${BUTTONS.undone}」才能继续上传`

/**
 * Starts from the uploads set for the type, or the defaults when none are set. An empty list
 * counts as set, yet kinds that the type can't do without are added regardless.
 */
export function allowedUploads(features: TypeFeatures, type: string): UploadKind[] {
  const allowed = featureEntryOf(features, type)?.uploads ?? defaultUploadKinds(type)
  const { tabs } = resolveTypeFeature(features, type)
  // Filtering the full list fixes the order: a setting of doc, audio comes out in the order of
  // UPLOAD_KINDS. The order matters, since the first button may become the main one.
  return UPLOAD_KINDS.map(({ key }) => key).filter(
    (key) => allowed.includes(key) || isIndispensable(type, 'uploads', key, tabs),
  )
}

/** A recording that was put aside for another homework stays open beside it. */
function record(id: string, kind: ClipKind): void {
  // Not wrapped in noted: a rejection has to reach the recorder, which then keeps the clip and
  // shows the reason in the dialog. The note is written only after success, when the dialog is
  // about to close.
  const onKeep = async (label: string, data: Blob) => {
    const { size } = await handInFile(id, { label, kind, data }, '提交没成功')
    useSubmitNotes.setState({
      [id]: { tone: 'right', text: `已提交「${label}」（${formatFileSize(size)}）` },
    })
  }
  // The key holds the assignment and the kind, so sound and video of one assignment have separate
  // dialogs too.
  showOverlay(RecordDialog, { kind, onKeep }, `record:${id}:${kind}`)
}

const upload = (id: string, file: File) =>
  noted(id, `正在上传「${file.name}」…`, async () => {
    // The extension decides, not the button: an mp3 chosen as a file is stored as audio and gets a
    // player.
    const kind = uploadKindOf(file.name)
    const { size } = await handInFile(id, { label: file.name, kind, data: file }, '上传没成功')
    return `已上传「${file.name}」（${formatFileSize(size)}）`
  })

type UploadButtonsProps = {
  assignment: Assignment
  features: TypeFeatures
  /** Handing something in is what comes next. */
  lead: boolean
}

/** The ways to hand something in that the type of the homework has. */
export function UploadButtons({ assignment, features, lead }: UploadButtonsProps) {
  const { id, type, images, submitFiles = [] } = assignment
  const picker = useRef<HTMLInputElement>(null)
  // Selects a boolean for this assignment, so sending another one's photos doesn't redraw these
  // buttons.
  const sending = useSending((titles) => !!titles[id])
  const locked = isClosed(assignment)
  const kinds = allowedUploads(features, type)

  // The buttons call this only for a click count below 2, so a double click opens one window; a
  // press by keyboard counts 0 and passes.
  const open = (kind: UploadKind) => {
    if (kind === 'capture') void openPhotoCapture(assignment, 'after')
    else if (kind === 'doc') picker.current?.click()
    else record(id, kind)
  }
  return (
    <div className={styles.uploads}>
      {kinds.map((kind, at) => {
        const photos = kind === 'capture'
        // Photos and attachments have separate limits. Recordings and files share theirs, so ten
        // recordings leave no room for a document.
        const full = photos
          ? keptPhotos(assignment, 'after').length >= MAX_ASSIGNMENT_PHOTOS
          : submitFiles.length >= MAX_SUBMIT_FILES
        const whyFull = photos ? `作答照片最多 ${MAX_ASSIGNMENT_PHOTOS} 张` : FULL
        const Icon = ICONS[kind]
        // At most one button stands out, and only if it can be pressed; when the first is full, no
        // other takes its place.
        const main = lead && at === 0 && !locked && !full
        return (
          <Button
            key={kind}
            ref={takeLostFocus}
            look={main ? 'main' : 'quiet'}
            size={lead ? 'l' : 'm'}
            icon={<Icon aria-hidden />}
            data-act={photos ? 'submit-capture' : `submit-up-${kind}`}
            disabled={locked || full}
            title={locked ? LOCKED : full ? whyFull : TITLES[kind]}
            onClick={({ detail }) => detail < 2 && open(kind)}
          >
            {UPLOAD_KINDS.find(({ key }) => key === kind)!.label}
          </Button>
        )
      })}
      <input
        ref={picker}
        type="file"
        hidden
        data-act="submit-file-input"
        onChange={({ target }) => {
          // Empty when the choice was cancelled.
          const file = target.files?.[0]
          if (file) void upload(id, file)
          // The same file can be chosen again.
          target.value = ''
        }}
      />
      {sendParentFor(features, type) && (kinds.includes('capture') || images.after.length > 0) && (
        <Button
          look="plain"
          icon={<Send aria-hidden />}
          data-act="submit-send-parent"
          busy={sending}
          disabled={images.after.length === 0}
          title={
            images.after.length === 0
              ? '先上传作答照片，才有内容可发'
              : '把这份作业的作答照片发给家长小程序（家长可保存相册、转发）'
          }
          onClick={() => void sendToParents(assignment)}
        >
          {sending ? '发送中…' : BUTTONS.sendToParents}
        </Button>
      )}
    </div>
  )
}
