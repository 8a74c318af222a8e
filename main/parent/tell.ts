import { BUTTONS, settingsPlace } from '../../common/names'
import type { OkReply } from '../../common/records/parent'
import { friendly, refusalOf, type Answer } from './answer'
import { findLink, isCurrent, isLinkShut, loadLink, pairingSettled, type ParentLink } from './link'
import { RefusedPiece, req } from './service'

export const refuse = (error: string) => ({ ok: false, error }) as const

const UNPAIRED = '还没有绑定家长小程序'
export const LINK_SHUT = `电脑还没能打开保存好的家长绑定，请过几分钟再试。一直不行，就在「${settingsPlace('parent')}」点「${BUTTONS.addParent}」，生成新的配对码`

/** Why there is no link to send with; `advice` says how to get one. */
export const refuseUnlinked = (advice = '') => refuse(isLinkShut() ? LINK_SHUT : UNPAIRED + advice)

/**
 * Sends a request of this pairing. A new code voids the token that it began with, so what was refused then is sent once
 * more with the new one.
 */
export async function ask(
  path: string,
  link: ParentLink,
  fields: object,
  timeoutMs?: number,
): Promise<Answer> {
  const send = (link: ParentLink) => req(path, { link, fields, timeoutMs })
  const outcome = await send(link).catch((error: unknown) => {
    if (error instanceof RefusedPiece) return error
    throw error
  })
  const refused = outcome instanceof RefusedPiece
  if (!refused && outcome.ok === true) return outcome
  await pairingSettled()
  const now = loadLink()
  if (now && !isCurrent(link)) return send(now)
  if (refused) throw outcome
  return outcome
}

/** Tells the parent service something; `fallback` stands in when it refuses without a reason. Never raises. */
export async function tell(
  path: string,
  fields: object,
  fallback: string,
  timeoutMs?: number,
): Promise<OkReply> {
  try {
    const link = await findLink()
    if (!link) return refuseUnlinked()
    const answer = await ask(path, link, fields, timeoutMs)
    return answer.ok === true ? { ok: true } : refuse(refusalOf(answer, fallback))
  } catch (error) {
    return refuse(friendly(error))
  }
}

export const ackFile = (id: number, kind: string): Promise<OkReply> =>
  tell('/fileack', { id, kind }, '回执失败')
