/** The ways to work with the companion, as each assignment type offers and names them. */
import { tabName } from '../../common/names'
import type { CompanionMode } from '../../common/records/assignment'
import type { TypeCode } from '../../common/assignment/types'
import { featureEntryOf, flowOf, knownCode, type TypeFeatures } from '../assignment/features'
import { COMPANION_SHOT_MINUTES } from '../assignment/sessionLimits'

/** The recitation workbench is offered among the modes, but is no session of the companion. */
export type ModeKey = Exclude<CompanionMode, 'off'> | 'recite'

interface CompanionModeOption {
  key: ModeKey
  label: string
  short: string
  /** For the tooltip. */
  desc: string
  /** The line under the choice. */
  hint: string
  /** Whether photos of the work are taken. */
  shot: boolean
}

export const DEFAULT_COMPANION_MODE = 'silent'
export const RECITE_WORKBENCH_LABEL = '背诵工作台'

const SILENT: CompanionModeOption = {
  key: 'silent',
  label: '独立完成',
  short: '独立完成',
  desc: `屏幕变黑，开工拍一张、之后每 ${COMPANION_SHOT_MINUTES} 分钟自动拍一张，只做过程记录，全程不出声`,
  hint: '独自完成后再答疑。',
  shot: true,
}

const COACH: CompanionModeOption = {
  key: 'coach',
  label: '边做边问',
  short: '边做边问',
  desc: '开工先问你计划几分钟写完（说了就记下来），中途随时开口问：背诵、测验、检查理解都能帮上忙',
  hint: '边做边问即刻消除知识盲点。',
  shot: true,
}

const COMPANION_MODES: readonly CompanionModeOption[] = [SILENT, COACH]

const RECITE_COMPANION_MODE: CompanionModeOption = {
  key: 'recite',
  label: RECITE_WORKBENCH_LABEL,
  short: RECITE_WORKBENCH_LABEL,
  desc: '先朗读，再选遮词 / 遮奇 / 遮偶 / 全遮法背诵',
  hint: '生成遮罩记忆法工作台。',
  shot: false,
}

const RECITE_MODES: readonly CompanionModeOption[] = [
  {
    ...SILENT,
    desc: `屏幕变黑，每 ${COMPANION_SHOT_MINUTES} 分钟自动拍一张照片作为记录`,
    hint: '用自己的方法独立背诵。',
  },
  { ...COACH, desc: '全屏工作台：左边摄像头拍着课本，右边随时开口或打字提问' },
  RECITE_COMPANION_MODE,
]

const COACH_LABELS: Readonly<Record<TypeCode, string>> = {
  paper: '助我答题',
  essay: '助我写作',
  preview: '助我预习',
  copy: '助我抄写',
  reading: '助我阅读',
  recite: '助我背诵',
  other: COACH.label,
}

/** What a mode is called for an assignment type; the short label is the same. */
export function companionModeLabel(mode: CompanionMode | ModeKey, type: string): string {
  const code = knownCode(type)
  const own = mode === 'coach' && code ? COACH_LABELS[code] : undefined
  return own ?? COMPANION_MODES.find(({ key }) => key === mode)?.label ?? mode
}

/** What the button that begins the work says, which is also the name of its tab. */
export const companionStartLabel = (type: string): string => tabName('companion', type)

export const STOP_WORK = '停止做作业'

export const silentNoTalkText = (type: string): string =>
  `「${SILENT.label}」不对话——你正在专心写。想一边写一边问，停止后改选「${companionModeLabel('coach', type)}」。`

/** The modes that a type offers; the settings can narrow them, and an empty choice leaves all. */
export function companionModesFor(type: string, features: TypeFeatures): CompanionModeOption[] {
  const all = flowOf(type) === 'recite' ? RECITE_MODES : COMPANION_MODES
  const chosen = all.filter(({ key }) => featureEntryOf(features, type)?.companion?.includes(key))
  return (chosen.length ? chosen : all).map((mode) => {
    if (mode.key !== 'coach') return mode
    const label = companionModeLabel('coach', type)
    return { ...mode, label, short: label }
  })
}
