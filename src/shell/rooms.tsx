import type { ComponentType } from 'react'
import type { ModuleKey } from '../window/navigation'
import { room } from './room'

/** What each entry of the navigation shows. */
export const ROOMS: Record<ModuleKey, ComponentType> = {
  home: room(async () => (await import('../home/HomeView')).HomeView),
  wrong: room(async () => (await import('../wrongbook/WrongBookPage')).WrongBookPage),
  askbag: room(async () => (await import('../askbag/AskBagPage')).AskBagPage),
  kb: room(async () => (await import('../knowledge/KnowledgeBaseView')).KnowledgeBaseView),
  chat: room(async () => (await import('../chat/ChatRoom')).ChatRoom),
  report: room(async () => (await import('../report/ReportRoom')).ReportRoom),
  files: room(async () => (await import('../parent/ParentFilesView')).ParentFilesView),
}
