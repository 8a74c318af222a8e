import type { ComponentType } from 'react'
import { todayStr } from '../../common/time/date'

export type Screen = { where: string; View: ComponentType<{ initialDate: string }>; initialDate: string }

/** One page serves all three windows. The query string tells which one this is, and only its screen is loaded. */
export async function screenFor(search: string): Promise<Screen> {
  const query = new URLSearchParams(search)
  const initialDate = query.get('history') || todayStr()
  if (query.get('camwin') === '1') {
    const { CameraWindowPage } = await import('../secondary/CameraWindowPage')
    return { where: '摄像头小窗', View: CameraWindowPage, initialDate }
  }
  if (query.get('readonly') === '1') {
    const { HistoryWindowPage } = await import('../secondary/HistoryWindowPage')
    return { where: '历史只读窗口', View: HistoryWindowPage, initialDate }
  }
  const { App } = await import('./App')
  return { where: '主界面', View: App, initialDate }
}
