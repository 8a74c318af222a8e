/*
 * Lets the current user set a nickname, switch to another user or create one. The nickname field
 * edits the settings draft; when typing pauses, or when the pane is left, the name is copied to
 * the registry of users over the bridge. Creating, naming and switching go through `run`, which
 * turns the buttons off and leaves one message. A switch is armed by one press and confirmed by a
 * second, then stores settings, homework record and nickname before it asks the bridge for the
 * other user.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { BUTTONS } from '../../../common/names'
import type { UserEntry, UserListReply } from '../../../common/records/shell'
import { bridge, plainMessage } from '../../bridge'
import { saveChatNow } from '../../chat/mainStorage'
import { companion } from '../../companion/watch'
import { Badge } from '../../ui/controls/Badge'
import { Button } from '../../ui/controls/Button'
import { List, ListRow } from '../../ui/controls/List'
import { Note, Problem } from '../../ui/controls/Note'
import { Panel } from '../../ui/controls/Panel'
import { single } from '../../ui/controls/single'
import { TextField } from '../../ui/controls/TextField'
import { backupTold, tellUnlessWatched, useBackup } from '../backup'
import { editDraft, pauseSaving, saveUnsaved, useDraft } from '../draft'
import { useReading } from '../../window/keepReading'
import { isSavingPaused } from '../../window/savingPause'
import { Group, Line, Narrow } from '../Group'

/** The registry of users follows the field a little after the settings do. */
const NICKNAME_AFTER_MS = 500
/**
 * Stands in while the list is unread, or when it gives no limit or 0.
 */
const MAX_USERS = 2

type Message = { ok: boolean; text: string }
const done = (text: string): Message => ({ ok: true, text })
const failed = (text: string): Message => ({ ok: false, text })

export function UsersPane() {
  const users = useReading('用户名单', async () => {
    const next = await bridge.userList()
    // `list` is declared further down, which works because it is read only after the `await`. If
    // the current user has changed between two readings, the draft still holds the former user's
    // nickname, and the effect below would write it to the new one. On the first reading `list` is
    // undefined and the draft is left alone.
    if (list && next.currentUser !== list.currentUser) {
      editDraft({ nickname: next.users.find(({ id }) => id === next.currentUser)?.nickname ?? '' })
    }
    return next
  })
  const list: UserListReply | undefined = users.value
  const [busy, setBusy] = useState(false)
  const [message, setMessage] = useState<Message>()
  // The id of the user whose switch awaits its second press. The confirmation panel is found by
  // it; while it is empty, no panel shows.
  const [armed, setArmed] = useState('')
  const nickname = useDraft((draft) => draft.nickname) ?? ''
  const current = list?.users.find(({ id }) => id === list.currentUser)
  const id = current?.id
  const stored = current?.nickname ?? ''
  // The field keeps blanks as typed, while comparing and sending use the trimmed text: " 大满 " goes
  // out as "大满".
  const typed = nickname.trim()
  const max = list?.maxUsers || MAX_USERS

  /** One step at a time; `stay` leaves the buttons off because the application is about to go. */
  const run = async (step: () => Promise<Message & { stay?: boolean }>) => {
    setBusy(true)
    setMessage(undefined)
    // A rejected step becomes a failed message without `stay`, so the buttons come back on and
    // callers may ignore the promise.
    const result = await step().catch((error: unknown) => ({ ...failed(plainMessage(error)), stay: false }))
    setMessage(result)
    if (!result.stay) setBusy(false)
  }

  const create = () =>
    run(async () => {
      const answer = await bridge.userCreate()
      // Reloads before judging the answer, so that the list and the number of users are up to date
      // after a refusal too.
      await users.refresh()
      if (answer.ok) return done(`已创建「${answer.user.name}」，切过去就能用了`)
      return failed(answer.reason === 'limit' ? `这台电脑最多只能建 ${max} 个用户` : '创建失败，请重试')
    })

  const setNickname = (id: string, name: string) =>
    run(async () => {
      const user = await bridge.userSetNickname(id, name)
      // Brings `stored` level with `typed`; otherwise leaving the pane would send the same
      // nickname once more.
      await users.refresh()
      if (!user) return failed('设置失败：没找到这个用户')
      return done(name ? `昵称已设为「${user.nickname}」` : '昵称已清空')
    })

  const switchTo = ({ id: to, name }: UserEntry) => {
    // Both the row's button and the panel's come here. With u2 armed, a press for u2 goes on,
    // while a press for another user only moves the arming to that one.
    if (armed !== to) return setArmed(to)
    setArmed('')
    void run(async () => {
      // Writes pending edits while the stored settings still belong to the current user.
      await saveUnsaved()
      // Nobody works on while the application restarts for somebody else.
      companion.stop()
      // If the record cannot be stored, the switch ends before the bridge hears of it: the same
      // user stays and the buttons come back on.
      if (!(await companion.records.save())) return failed('刚才做作业的记录还没有存好，请过一会儿再切换')
      // Sent directly, as the delayed effect may not have fired yet. `setNickname` would start a
      // second `run` inside this one and replace its message.
      if (id && typed !== stored) await bridge.userSetNickname(id, typed)
      // An interim message, since the reply to `userSwitch` may wait for the backup; `run`
      // replaces it with the final one.
      if (useBackup.getState().running) setMessage(done(`数据正在备份，做好了就切换到「${name}」…`))
      const answer = await bridge.userSwitch(to)
      if (!answer.ok) {
        // This names a backup that failed as well, so it comes last.
        await backupTold()
        // The message returned below is visible only while the pane is mounted. This call passes
        // it on if the settings were closed during the wait.
        tellUnlessWatched(answer.message)
        return failed(answer.message || '切换失败')
      }
      // From here on the stored settings are the other user's.
      pauseSaving()
      saveChatNow()
      return { ...done(`正在切换到「${name}」，应用即将重启…`), stay: true }
    })
  }

  // Depends on the values: the list is a new object after every reload, which would write for ever.
  const send = useEffectEvent(() => {
    // Asked when the timer fires, not when it is set, because a switch may have paused saving in
    // between.
    if (id && !isSavingPaused()) void setNickname(id, typed)
  })
  useEffect(() => {
    if (!id || typed === stored) return
    // Each change of `typed` cancels the timer before it: "大", followed 200 ms later by "大满",
    // sends only "大满", 500 ms after the second change.
    const timer = setTimeout(() => send(), NICKNAME_AFTER_MS)
    return () => clearTimeout(timer)
  }, [id, typed, stored])
  const leave = useEffectEvent(() => {
    // Uses the bridge directly, since the busy state and message of `setNickname` have no pane
    // left to appear in. A failure is dropped for the same reason.
    if (id && typed !== stored && !isSavingPaused()) bridge.userSetNickname(id, typed).catch(() => {})
  })
  // The empty list makes the cleanup run on unmounting and not after each edit; the effect event
  // still gives it the latest values instead of those of the first render.
  useEffect(() => () => leave(), [])

  return (
    <>
      <Group title={`${current?.name ?? '用户1'} 的昵称`} hint="显示在窗口左上角。">
        <Narrow>
          <TextField
            label="昵称"
            data-act="set-nickname"
            placeholder="填姓名或昵称，如：小明"
            maxLength={16}
            value={nickname}
            onValue={(text) => editDraft({ nickname: text })}
          />
        </Narrow>
      </Group>
      <Group title="用户管理" hint="每个用户有自己的作业、错题和对话。">
        {users.problem && <Problem data-act="set-user-unread">{users.problem}</Problem>}
        <List data-act="set-user-list">
          {list?.users.map((user) => {
            const isCurrent = user.id === list.currentUser
            return (
              <ListRow
                key={user.id}
                data-act={`set-user-row-${user.id}`}
                data-current={isCurrent ? '1' : '0'}
                title={user.name}
                meta={user.nickname && <span data-act={`set-user-nick-${user.id}`}>{user.nickname}</span>}
              >
                {isCurrent ? (
                  <Badge tone="accent" data-act="set-user-current">
                    当前使用中
                  </Badge>
                ) : (
                  <Button
                    size="s"
                    data-act={`set-user-switch-${user.id}`}
                    disabled={busy}
                    // The second half of a double click has confirmed nothing that anybody read.
                    onClick={single(() => switchTo(user))}
                  >
                    {armed === user.id ? '确认切换（会重启）' : BUTTONS.switchUser}
                  </Button>
                )}
              </ListRow>
            )
          })}
        </List>
        {list?.users
          .filter(({ id }) => id === armed)
          .map((user) => (
            <Panel key={user.id} tone="star" data-act="set-user-switch-confirm">
              <p>
                切换到另一个用户会<b>重启应用</b>，未保存的内容请先保存好。
              </p>
              <Line>
                <Button
                  look="main"
                  data-act="set-user-switch-yes"
                  disabled={busy}
                  onClick={() => switchTo(user)}
                >
                  确定切换并重启
                </Button>
                <Button data-act="set-user-switch-no" disabled={busy} onClick={() => setArmed('')}>
                  再想想
                </Button>
              </Line>
            </Panel>
          ))}
        {message && (
          <Note tone={message.ok ? 'right' : 'wrong'} data-act="set-user-msg">
            {message.text}
          </Note>
        )}
      </Group>
      <Group title="新建用户">
        <p data-act="set-user-cap">
          这台电脑最多可建 <b>{max}</b> 个用户{list && ` （已在用 ${list.users.length} 个）`}。
        </p>
        <Line>
          <Button data-act="set-user-create" disabled={busy || !list} onClick={single(() => void create())}>
            新建用户
          </Button>
        </Line>
      </Group>
    </>
  )
}
