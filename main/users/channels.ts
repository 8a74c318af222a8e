import { BUTTONS, settingsPlace } from '../../common/names'
import { whenFree } from '../base/busy'
import { inLine } from '../base/inLine'
import { handleChange, handleRead, handleRecords } from '../ipc/handle'
import { changeSettings, getSettings } from '../settings/store'
import { copyingDone, restartSoon } from '../store/restart'
import { createUser, listUsers, MAX_USERS, setCurrentUser, setUserNickname } from './users'

const notCopied = (why: string) =>
  `备份没有成功，所以没有切换用户。不等备份的话，再点一次「${BUTTONS.switchUser}」就行；要重新备份，请打开「${settingsPlace('data')}」。原因：${why}`

const text = (value: unknown): string => (value == null ? '' : String(value))

export function registerUserChannels(): void {
  handleRead('user:list', () => ({ ...listUsers(), maxUsers: MAX_USERS }))
  handleChange('users', 'user:create', () => createUser(MAX_USERS))

  // Both read first and write each file once: a scanner takes every new file, and would hold up what reads it again.
  handleChange('users', 'user:setNickname', async (_from, id, nickname) => {
    const { currentUser } = listUsers()
    const user = await setUserNickname(text(id), text(nickname))
    if (user && user.id === currentUser) await changeSettings({ nickname: user.nickname ?? '' })
    return user
  })

  handleRecords('user:switch', async (_from, id) => {
    // Not in the line, for whose end a backup waits as well.
    const copied = await copyingDone()
    // After the restart nobody would learn of it.
    if (copied?.ok === false) return { ok: false, message: notCopied(copied.message ?? '') }
    return inLine('users', () => switchTo(text(id)))
  })
}

async function switchTo(id: string): Promise<{ ok: true } | { ok: false; message: string }> {
  const user = listUsers().users.find((one) => one.id === id)
  if (!user) return { ok: false, message: '没有这个用户' }
  const { nickname } = getSettings()
  // The user comes last: when anything fails, the next start must not open another pupil's work.
  await changeSettings({ nickname: user.nickname ?? '' })
  try {
    await whenFree(() => setCurrentUser(user.id))
  } catch (error) {
    await changeSettings({ nickname })
    throw error
  }
  restartSoon()
  return { ok: true }
}
