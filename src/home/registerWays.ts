/** How each type of homework can be registered, in its own words. */
import { DEFAULT_TYPE_LABELS, type TypeCode } from '../../common/assignment/types'
import type { AssignTypeEntry } from '../../common/records/assignment'
import { knownCode } from '../assignment/features'

type Ways = { capture: string; voice?: string; import: string }

const REGISTER_WAY_LABELS: Readonly<Record<TypeCode, Ways>> = {
  paper: { capture: '拍摄试卷照片', import: '上传试卷照片' },
  essay: { capture: '拍摄作文要求', voice: '口述作文要求', import: '上传作文要求' },
  recite: { capture: '拍摄背诵内容', voice: '口述背诵内容', import: '上传背诵内容' },
  copy: { capture: '拍摄抄写内容', voice: '口述抄写内容', import: '上传抄写内容' },
  preview: { capture: '拍摄预习内容及要求', voice: '口述预习内容及要求', import: '上传预习内容' },
  reading: { capture: '拍摄阅读要求', voice: '口述阅读要求', import: '上传阅读内容' },
  other: { capture: '拍摄作业内容', voice: '口述作业内容', import: '上传作业内容照片' },
}

const byLabel = new Map(Object.entries(DEFAULT_TYPE_LABELS).map(([code, label]) => [label, code as TypeCode]))

/** An entry of an old dictionary may have neither a fixed id nor a code, but still its first name. */
export const registerWaysOf = ({ id, label }: AssignTypeEntry): Ways =>
  REGISTER_WAY_LABELS[knownCode(id) ?? byLabel.get(label) ?? 'other']
