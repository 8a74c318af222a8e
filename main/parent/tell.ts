import type { OkReply } from '../../common/records/parent'
import { friendly, refusalOf } from './answer'
import { loadLink } from './link'
import { req } from './service'

export const refuse = (error: string) => ({ ok: false, error }) as const

export const UNPAIRED = '还没有绑定家长小程序'

/** Tells the parent service something; `fallback` stands in when it refuses without a reason. Never raises. */
export async function tell(
  path: string,
  fields: object,
  fallback: string,
  timeoutMs?: number,
): Promise<OkReply> {
  const link = loadLink()
  if (!link) return refuse(UNPAIRED)
  try {
    const answer = await req(path, { link, fields, timeoutMs })
    return answer.ok === true ? { ok: true } : refuse(refusalOf(answer, fallback))
  } catch (error) {
    return refuse(friendly(error))
  }
}

export const ackFile = (id: number, kind: string): Promise<OkReply> =>
  tell('/fileack', { id, kind }, '回执失败')
