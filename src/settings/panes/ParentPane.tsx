/*
 * Pairs this computer with parents' mini-program: it asks for a code, counts its life down, lists
 * who is bound and ends the link. The link's status comes from a shared store that is refreshed on
 * mounting, and the code, the busy state and messages come from usePairing. Which parts appear
 * depends on three things together: whether a status is known, whether it is linked, and whether a
 * code is on show.
 */
import { BUTTONS } from '../../../common/names'
import { moduleName } from '../../window/navigation'
import { useEffect, useState } from 'react'
import type { ParentStatus } from '../../../common/records/parent'
import { shortDateTime } from '../../../common/time/labels'
import { refreshParentLink, useParentLink } from '../../parent/link'
import { PAIR_CODE_TTL_MS, usePairing, type PairCode } from '../../parent/usePairing'
import { Button } from '../../ui/controls/Button'
import { List, ListRow } from '../../ui/controls/List'
import { Note, Problem } from '../../ui/controls/Note'
import { Avatar } from '../../ui/controls/Person'
import { askConfirm } from '../../window/overlays'
import { useDraft } from '../draft'
import { Group, Line } from '../Group'
import styles from './ParentPane.module.css'

/**
 * Also quoted in the text that tells the parent which button to press, so the two cannot drift
 * apart.
 */
const PAIR = '生成配对码'

/** A placeholder until the mini-program has its code: the file is all that has to be replaced. */
const PARENT_MINIAPP_QR_URL = './parent-miniapp-code.svg'

export function ParentPane() {
  const studentName = useDraft((draft) => draft.nickname).trim()
  const { status, problem } = useParentLink()
  const { code, busy, message, requestCode, copyCode, unlink } = usePairing(studentName)
  // Runs once per mount. The void keeps the promise from being returned, as React would take a
  // returned value for the cleanup function.
  useEffect(() => void refreshParentLink(), [])
  // False also while no status has arrived; the button for a first code therefore checks status
  // itself and does not flash up for somebody who is linked. With awaited, the list and the button
  // for another parent stay hidden while a code is shown and nobody is bound, and come back with
  // the first parent even if the code is still there.
  const linked = !!status?.linked
  // A new code would void the one that the first parent is just typing.
  const awaited = !!code && !status?.parents.length

  // Unlinking affects the parents' side as well, so nothing is sent unless the question is
  // confirmed.
  const askUnlink = async () => {
    const sure = await askConfirm({
      title: '解除本机联动？',
      text: '解除后：这台电脑与家长小程序会同时解绑——家长那边不再显示这个学生、收不到学习摘要，也不能给它发文件（已经发过的都在）。重新生成配对码可以再次绑定。',
      okText: '解除联动',
      danger: true,
    })
    if (sure) await unlink()
  }
  // The key on Code remounts it for every new expiry, so its countdown starts from a fresh
  // reading. Otherwise a code of 300 seconds, renewed 30 seconds after the old one ran out, would
  // first show 5 minutes 30, counted from the time at which the old timer stopped.
  return (
    <Group title="家长小程序">
      <div className={styles.intro}>
        <figure className={styles.picture}>
          <img data-act="pl-qr" src={PARENT_MINIAPP_QR_URL} alt="Pelomi家长小程序码" />
          <figcaption>微信扫码打开「Pelomi家长」小程序</figcaption>
        </figure>
        <div className={styles.words}>
          <p>
            {`家长在微信里使用「Pelomi家长」小程序，输入配对码即可绑定这台电脑：孩子做完的作业一键发给家长、家长发来的练习照片在「${moduleName('files')}」里查看和打印，学习摘要与 Token 消耗每天自动同步。一台电脑最多绑 4 位家长。`}
          </p>
          <p className={styles.sent}>
            绑定期间，软件开着时会自动把当天的作业进展和作业照片、近 7
            天的周报发给家长；解除联动后什么都不再发送。
          </p>
          {/* Who is linked already must not be led to begin anew. */}
          {status && !linked && !code && (
            <Button
              look="main"
              size="l"
              data-act="pl-gen"
              busy={busy}
              title={`生成一个 6 位配对码（${PAIR_CODE_TTL_MS / 60_000} 分钟内有效），家长在小程序里输入它完成绑定`}
              onClick={() => void requestCode()}
            >
              {busy ? '生成中…' : PAIR}
            </Button>
          )}
        </div>
      </div>
      {code && (
        <Code
          key={code.expireAt}
          code={code}
          busy={busy}
          onCopy={() => void copyCode()}
          onRenew={() => void requestCode()}
        />
      )}
      {status?.unkept && (
        <Note data-act="pl-unkept">
          这台电脑暂时不能安全地保存和家长的绑定，会自动再试。这条提示消失以前关掉应用，就要再生成一次配对码。
        </Note>
      )}
      {linked && !awaited && <Parents status={status} />}
      {linked && (
        <Line>
          {!awaited && (
            <Button
              data-act="pl-add"
              busy={busy}
              title="再绑一位家长（爷爷奶奶也能绑）：生成新配对码给对方输"
              onClick={() => void requestCode()}
            >
              {status.parents.length || !status.lastPullAt ? BUTTONS.addParent : PAIR}
            </Button>
          )}
          <Button
            look="plain"
            data-act="pl-unlink"
            disabled={busy}
            title="解除本机联动，家长小程序端也会同步解绑（需要联网）"
            onClick={() => void askUnlink()}
          >
            解除本机联动
          </Button>
        </Line>
      )}
      {problem && <Problem data-act="pl-unread">{problem}</Problem>}
      {message && (
        <Note data-act="pl-msg" tone={message.tone}>
          {message.text}
        </Note>
      )}
    </Group>
  )
}

/** The seconds that are left until then, counted while there are any. */
function useSecondsUntil(end: number): number {
  // Reads the monotonic clock, which setting the computer's time does not move. The end has to be
  // given on the same scale; a Date timestamp would be far off.
  const [now, setNow] = useState(() => performance.now())
  // Rounded up, so 0.2 seconds still show as 1 and zero means that the end has been reached. Past
  // the end it stays at zero and does not go negative.
  const left = Math.max(0, Math.ceil((end - now) / 1000))
  useEffect(() => {
    // Nothing is left to count for an end that has passed, so no timer is started.
    if (end <= performance.now()) return
    const timer = setInterval(() => {
      setNow(performance.now())
      if (performance.now() >= end) clearInterval(timer)
    }, 1000)
    // Stops the timer when the end changes or the code leaves the screen before it has run out.
    return () => clearInterval(timer)
  }, [end])
  return left
}

type CodeProps = { code: PairCode; busy: boolean; onCopy: () => void; onRenew: () => void }

/**
 * Draws the code with its remaining time. Expiry changes several things at once: the code is
 * marked, copying is disabled, and renewing becomes the main button. With 239 seconds left the
 * line reads 3 minutes 59; afterwards it names the whole life in minutes, at least 1, since 20
 * seconds would round to 0.
 */
function Code({ code: { code, expireAt, ttlMs }, busy, onCopy, onRenew }: CodeProps) {
  const left = useSecondsUntil(expireAt)
  const expired = left === 0
  return (
    <div data-act="pl-pair" className={styles.pair}>
      <p>{expired ? '配对码已过期，请重新生成' : '请家长在小程序里输入这个配对码'}</p>
      <output data-act="pl-pair-code" data-expired={expired || undefined} className={styles.code}>
        {code}
      </output>
      <p data-act="pl-pair-ttl" className={styles.left}>
        {expired
          ? `有效期已过（${Math.max(1, Math.round(ttlMs / 60_000))} 分钟）`
          : `${Math.floor(left / 60)} 分 ${left % 60} 秒后过期`}
      </p>
      <div className={styles.buttons}>
        <Button data-act="pl-copy" disabled={expired} title="复制 6 位配对码" onClick={onCopy}>
          复制配对码
        </Button>
        <Button
          look={expired ? 'main' : 'plain'}
          data-act="pl-regen"
          busy={busy}
          title="重新生成一个新配对码（旧码随之作废）"
          onClick={onRenew}
        >
          重新生成
        </Button>
      </div>
    </div>
  )
}

/**
 * A lastPullAt of 0 means that the service has not been reached since the start, so the heading
 * leaves out the count and the text does not deny that there are parents. Rows are keyed by name
 * and time of binding together, as two parents may go by the same name. A missing student name is
 * filtered out, so no stray separator is left.
 */
const Parents = ({ status: { parents, lastPullAt } }: { status: ParentStatus }) => (
  <div data-act="pl-parents">
    {/* Who is bound is known to the service alone. */}
    <h4>{lastPullAt ? `已绑定的家长（${parents.length} 位）` : '已绑定的家长'}</h4>
    {parents.length === 0 && (
      <p className={styles.none}>
        {lastPullAt
          ? `还没有家长绑定。点下面的「${PAIR}」，家长在小程序里输入即可。`
          : '打开软件后还没有连上家长服务，暂时看不到绑定了哪些家长。连上后会自动显示，已有的绑定不受影响。'}
      </p>
    )}
    <List>
      {parents.map(({ who, studentName, createdAt }) => (
        <ListRow
          key={`${who} ${createdAt}`}
          data-act="pl-parent-row"
          lead={<Avatar name={who} />}
          title={who}
          meta={[studentName && `孩子：${studentName}`, `${shortDateTime(createdAt)} 绑定`]
            .filter(Boolean)
            .join(' · ')}
        />
      ))}
    </List>
  </div>
)
