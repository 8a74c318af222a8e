import { app } from 'electron'
import { handle } from '../ipc/handle'
import { saveSettings } from '../settings/store'
import { whenSaved } from '../base/saves'
import { createUser, currentUser, listUsers, MAX_USERS, setCurrentUser, setUserNickname } from './users'

/** Leaves the page the time to say that the application is restarting. */
const RESTART_DELAY_MS = 600

const text = (value: unknown): string => (value == null ? '' : String(value))

export function registerUserChannels(): void {
  handle('user:list', () => ({ ...listUsers(), maxUsers: MAX_USERS }))
  handle('user:create', () => createUser(MAX_USERS))

  handle('user:setNickname', (_from, id, nickname) => {
    const user = setUserNickname(text(id), text(nickname))
    if (user && user.id === listUsers().currentUser) saveSettings({ nickname: user.nickname ?? '' })
    return user
  })

  handle('user:switch', (_from, id) => {
    if (!setCurrentUser(text(id))) return { ok: false, message: '没有这个用户' }
    saveSettings({ nickname: currentUser().nickname ?? '' })
    setTimeout(() => void whenSaved(restart), RESTART_DELAY_MS)
    return { ok: true }
  })
}

/** A new process, because requests in flight and queued writes still belong to the old user's folder. */
function restart(): void {
  try {
    app.relaunch()
    app.exit(0)
  } catch {
    app.quit()
  }
}
