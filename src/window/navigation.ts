/*
 * Holds the open room and the assignment that narrows the wrong-item book in one store, for
 * components and plain functions alike. The functions here that change the room go through one
 * setter, which replaces both values together and then notes the room's label.
 */
import { ROOMS } from '../../common/names'
import { create } from 'zustand'
import type { NavCounts } from './counts'
import { noteOperation } from './operationLog'

export const MAIN_NAV = [
  { key: 'home', label: '作业', title: '上传作业照片识别习题，引导独立思考，完成当日作业辅导' },
  { key: 'wrong', label: ROOMS.wrong, title: '自动收录错题，保存原题与解析，支持反复重做、按知识点筛选练习' },
  { key: 'askbag', label: '疑问袋', title: '随时记录零散疑问，不用当场解决，集中时间统一答疑归档' },
  { key: 'kb', label: ROOMS.kb, title: '汇总本周作业、错题数据，梳理薄弱知识点，定期查漏补缺' },
  { key: 'chat', label: '聊一聊', title: '学习间隙轻松对话、谈心解压，主打学习陪伴，控制纯情感闲聊边界' },
  { key: 'report', label: '评一评', title: '综合作业、错题等多维数据，评估学习状态，定位知识短板' },
  {
    key: 'files',
    label: '发文件',
    title: '家长发来的文件在这里查看、打印；发给家长的作业文件也有底可查',
  },
] as const

export type ModuleKey = (typeof MAIN_NAV)[number]['key']

/**
 * The assertion holds because ModuleKey is drawn from the keys of this same list.
 */
export const moduleName = (module: ModuleKey): string => MAIN_NAV.find(({ key }) => key === module)!.label

export const navBadgeCount = (key: ModuleKey, counts: NavCounts): number =>
  key === 'wrong' || key === 'askbag' || key === 'files' ? counts[key] : 0

export const useNavigation = create<{
  module: ModuleKey
  /** The assignment that the wrong-item book is narrowed to; empty shows all. */
  focusAssignmentId: string
}>(() => ({ module: 'home', focusAssignmentId: '' }))

export const currentModule = (): ModuleKey => useNavigation.getState().module

function show(module: ModuleKey, focusAssignmentId: string): void {
  useNavigation.setState({ module, focusAssignmentId })
  noteOperation({ action: 'nav.menu', detail: moduleName(module) })
}

/**
 * Other rooms leave the narrowing alone: after openWrongBook('a1'), going home keeps 'a1', while
 * switching to 'wrong' here empties it and shows all.
 */
export const switchModule = (key: ModuleKey): void =>
  show(key, key === 'wrong' ? '' : useNavigation.getState().focusAssignmentId)

export const goHome = (): void => switchModule('home')

export const openWrongBook = (assignmentId = ''): void => show('wrong', assignmentId)
