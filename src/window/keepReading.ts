/**
 * Reads what is stored, and reads it again by itself until that succeeds. A virus scanner or a sync tool may hold a
 * file for a while, and a busy file is not an empty one: whoever shows its content keeps what he had until then.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { isChinese } from '../../common/text/chinese'
import { ONLY_DESKTOP, plainMessage } from '../bridge'
import { inOrder } from './inOrder'

/** The main process has waited for the file already. */
export const READ_AGAIN_MS = 2000
/** Nobody should look longer at a screen that says nothing. */
const SLOW_MS = 4000

interface Wanted<T> {
  /** What it is called on the screen, such as "错题". */
  what: string
  read: () => Promise<T>
  /** Gets what was read, unless something newer has come already. */
  take: (value: T) => void
  /** Gets a sentence when reading fails or takes long, and an empty one when it has succeeded again. */
  tell?: (problem: string) => void
}

export interface Reading {
  /** Reads now; answers whether that succeeded. After a failure it goes on by itself. */
  refresh: () => Promise<boolean>
  stop: () => void
}

function unreadText(what: string, error: unknown): string {
  const reason = plainMessage(error).replace(/(?:，请稍后再试)?。?$/, '')
  return `${what}暂时没有读出来${isChinese(reason) ? `：${reason}` : ''}。会自动再读。`
}

export function keepReading<T>({ what, read, take, tell = () => {} }: Wanted<T>): Reading {
  const ask = inOrder()
  let timer: ReturnType<typeof setTimeout> | undefined
  let slow: ReturnType<typeof setTimeout> | undefined
  let stopped = false
  let failing = false

  const rest = () => {
    clearTimeout(timer)
    clearTimeout(slow)
    slow = undefined
  }

  async function refresh(): Promise<boolean> {
    const isNews = ask()
    const counts = () => !stopped && isNews()
    slow ??= setTimeout(() => tell(`${what}还没有读出来，文件可能正被别的程序占用。请稍等一下。`), SLOW_MS)
    try {
      const value = await read()
      if (!counts()) return true
      rest()
      failing = false
      take(value)
      tell('')
      return true
    } catch (error) {
      if (!counts()) return false
      rest()
      // Without a main process there will never be an answer.
      if (plainMessage(error) === ONLY_DESKTOP) {
        tell(ONLY_DESKTOP)
        return false
      }
      if (!failing) console.warn(`${what}没有读出来：`, error)
      failing = true
      tell(unreadText(what, error))
      timer = setTimeout(() => void refresh(), READ_AGAIN_MS)
      return false
    }
  }

  const stop = () => {
    stopped = true
    rest()
  }
  return { refresh, stop }
}

/** Ends once it was read, however long that takes. */
export const untilRead = <T>(
  what: string,
  read: () => Promise<T>,
  tell?: (problem: string) => void,
): Promise<T> => new Promise((take) => void keepReading({ what, read, take, tell }).refresh())

/**
 * For one component while it is `shown`: `value` is what was read last, `problem` why it is not what is stored by now.
 * It is read anew when `about` changes.
 */
export function useReading<T>(what: string, read: () => Promise<T>, { shown = true, about = '' } = {}) {
  const [state, setState] = useState<{ value?: T; problem: string }>({ problem: '' })
  const reading = useRef<Reading>(undefined)
  const readNow = useEffectEvent(read)
  useEffect(() => {
    if (!shown) return
    const own = keepReading({
      what,
      read: () => readNow(),
      take: (value) => setState({ value, problem: '' }),
      tell: (problem) => setState((before) => ({ ...before, problem })),
    })
    reading.current = own
    void own.refresh()
    return own.stop
  }, [what, shown, about])
  return { ...state, refresh: async () => (await reading.current?.refresh()) ?? false }
}
