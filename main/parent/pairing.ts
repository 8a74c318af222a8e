import { oneByOne } from '../../common/order/oneByOne'
import type { PairCodeReply, ParentStatus } from '../../common/records/parent'
import { whenFree } from '../base/busy'
import { deviceId } from '../base/deviceId'
import { broadcast } from '../base/windows'
import { friendly, neverArrived, refusalOf, textOf } from './answer'
import { listInbox } from './inbox'
import {
  canRenewLink,
  clearLink,
  findLink,
  isLinkShut,
  loadLink,
  loadPairing,
  renewing,
  saveLink,
} from './link'
import { expectParent, forgetParents, lastKnown } from './poller'
import { listSent } from './sent'
import { req } from './service'
import { LINK_SHUT, refuse, tell } from './tell'

const STUDENT_NAME_MAX = 32

/** Each pairing voids the token of the one before, so answers that overtake each other would leave a void one. */
const inOrder = oneByOne()

/** Asks for a code that a parent types on the phone; from then on this computer is paired. Never raises. */
export const generatePairCode = (studentName: string): Promise<PairCodeReply> =>
  inOrder(() => renewing(pair(studentName)))

async function pair(studentName: string): Promise<PairCodeReply> {
  let lost = false
  try {
    await findLink()
    const machineCode = await whenFree(deviceId)
    if (!(await canRenewLink())) return refuse(NOT_KEPT)
    const fields = { machineCode, studentName: studentName.slice(0, STUDENT_NAME_MAX) }
    const answer = await req('/paircode', { fields }).catch((error: unknown) => {
      if (neverArrived(error)) throw error
      // The answer held the token that replaces the present one.
      lost = true
      return req('/paircode', { fields })
    })
    const [code, linkToken] = [answer.code, answer.linkToken].map(textOf)
    if (answer.ok !== true || !code || !linkToken) {
      return refuse(refusalOf(answer, '生成配对码失败，请稍后再试') + (lost ? mayHaveEnded() : ''))
    }
    await saveLink({ machineCode, linkToken, pairedAt: Date.now(), studentName })
    expectParent()
    broadcast('parent:changed')
    const { ttlSec, expireAt } = answer
    return {
      ok: true,
      code,
      ttlSec: Number(ttlSec) || 0,
      ...(typeof expireAt === 'number' && { expireAt }),
    }
  } catch (error) {
    return refuse(friendly(error) + (lost ? mayHaveEnded() : ''))
  }
}

const NOT_KEPT = '电脑现在不能安全地保存和家长的绑定，没有生成配对码。过几分钟再试，或者重启电脑'

const mayHaveEnded = () => (loadLink() ? '。原来的绑定可能已经失效，要重新生成一个配对码才能恢复' : '')

/** Sends nothing: the parents are those whom the poller last heard of. */
export function parentStatus(): ParentStatus {
  const pairing = loadPairing()
  const sent = listSent()
  if (!pairing) {
    const nobody = { linked: false, pairedAt: 0, machineCode: '', studentName: '', parents: [] }
    return { ...nobody, inbox: [], sent, lastPullAt: 0 }
  }
  const { machineCode, studentName, pairedAt, unkept } = pairing
  const own = { linked: true, pairedAt, machineCode, studentName, unkept }
  return { ...own, ...lastKnown(), inbox: listInbox(), sent }
}

/** The service comes first: a pairing that the parents still see must not end on this side alone. */
export const unlinkParent = (): Promise<ParentStatus> =>
  inOrder(async () => {
    const link = await findLink()
    if (isLinkShut()) return { ...(await whenFree(parentStatus)), error: LINK_SHUT }
    const reply = link && (await tell('/clientunbind', {}, '家长服务没有处理成功，请稍后再试'))
    // A poll may learn meanwhile that the token is void, which ends the pairing as well.
    if (reply && !reply.ok && loadLink()) return { ...(await whenFree(parentStatus)), error: reply.error }
    clearLink()
    forgetParents()
    broadcast('parent:changed')
    return whenFree(parentStatus)
  })
