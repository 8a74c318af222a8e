import { useState } from 'react'
import { bridge, canUse, plainMessage } from '../bridge'
import { copyText } from '../selection/copyText'
import { refreshParentLink } from './link'

/** Where the service doesn't say how long a code holds. */
export const PAIR_CODE_TTL_MS = 300_000

export interface PairCode {
  code: string
  /** By `performance.now`: the computer's clock may be set meanwhile. */
  expireAt: number
  /** For how long it holds in all. */
  ttlMs: number
}

/** Binding a parent's phone by a code, and ending the link. A code is meant for the moment and goes with its screen. */
export function usePairing(studentName: string) {
  const [code, setCode] = useState<PairCode>()
  const [busy, setBusy] = useState(false)
  const [message, setMessage] = useState<{ tone: 'right' | 'wrong'; text: string }>()
  const good = (text: string) => setMessage({ tone: 'right', text })
  const fail = (text: string) => setMessage({ tone: 'wrong', text })

  /** One after the other; each ends with the link as it is by then. */
  const ask = async (work: () => Promise<void>, failed: string) => {
    if (busy) return
    setBusy(true)
    setMessage(undefined)
    await work().catch((error: unknown) => fail(`${failed}：${plainMessage(error)}`))
    setBusy(false)
    await refreshParentLink()
  }
  const requestCode = async () => {
    if (!canUse('parentPaircode')) return fail('当前环境不支持家长端联动（请在桌面版里操作）')
    await ask(async () => {
      const reply = await bridge.parentPaircode(studentName)
      if (!reply.ok || !reply.code) return fail((!reply.ok && reply.error) || '生成配对码失败，请稍后再试')
      const { ttlSec, expireAt } = reply
      // The service's own time of expiry would be wrong by as much as this computer's clock.
      const ttlMs = ttlSec > 0 ? ttlSec * 1000 : expireAt ? expireAt - Date.now() : PAIR_CODE_TTL_MS
      setCode({ code: reply.code, expireAt: performance.now() + ttlMs, ttlMs })
    }, '生成配对码失败')
  }
  const unlink = () =>
    ask(async () => {
      const { error } = await bridge.parentUnlink()
      if (error) return fail(`解除没成功：${error}（本机联动保持原样）`)
      setCode(undefined)
      good('已解除联动：家长小程序端也会同步解绑。重新生成配对码可再次绑定。')
    }, '解除失败')
  const copyCode = async () => {
    if (code && (await copyText(code.code))) good('配对码已复制，发给家长（或口头告知）即可')
    else fail('这台电脑不允许自动复制，请看着屏幕口头告知家长')
  }
  return { code, busy, message, requestCode, copyCode, unlink }
}
