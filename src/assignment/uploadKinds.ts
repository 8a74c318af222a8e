import { isTypeCode, type TypeCode } from '../../common/assignment/types'

/** The ways to hand in what was done. */
export const UPLOAD_KINDS = [
  { key: 'capture', label: '拍照上传', title: '用摄像头拍作答照片交上来，也能在窗口里选本地图片' },
  { key: 'audio', label: '录音上传', title: '打开录制窗口录一段语音，或选本地音频文件' },
  { key: 'video', label: '录像上传', title: '打开录制窗口录一段视频，或选本地视频文件' },
  { key: 'doc', label: '文件上传', title: '交其它任何文件（文档、压缩包…都行）' },
] as const

export type UploadKind = (typeof UPLOAD_KINDS)[number]['key']

const ALL = UPLOAD_KINDS.map(({ key }) => key)

const BY_TYPE: Readonly<Record<TypeCode, readonly UploadKind[]>> = {
  paper: ['capture'],
  essay: ['capture'],
  copy: ['capture'],
  recite: ['audio', 'video'],
  reading: ['video'],
  preview: ['video'],
  other: ALL,
}

/** What a type offers until the settings say otherwise; a type derived from a code takes all kinds. */
export const defaultUploadKinds = (type: string): readonly UploadKind[] =>
  isTypeCode(type) ? BY_TYPE[type] : ALL
