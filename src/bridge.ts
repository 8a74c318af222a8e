/**
 * The page's only door to the main process. Every member of the main window's bridge is always there: one that this
 * window lacks rejects when it is called, and a subscription to nothing does nothing.
 */
import { mainTable, type VeskoAPI } from '../common/bridge/tables'

/** What a request answers with where there is no main process, such as a page in a plain browser. */
export const ONLY_DESKTOP = '这一步要在桌面应用里才能用。'

/** Remote failures arrive wrapped: "Error invoking remote method 'chat:send': Error: …". Pupils read the rest. */
const WRAPPED = /^Error invoking remote method '[^']*':\s*(?:[A-Za-z]*Error:\s*)?/i

/** The sentence of a failure, without the prefix that the way through the bridge adds. */
export function plainMessage(error: unknown): string {
  const text = error instanceof Error ? error.message : typeof error === 'string' ? error : ''
  return text.replace(WRAPPED, '')
}

function unwrapped(error: unknown): Error {
  if (error instanceof Error && !WRAPPED.test(error.message)) return error
  return new Error(plainMessage(error), { cause: error })
}

type Fn = (...args: unknown[]) => unknown
const noop = () => {}

/** Puts a complete bridge over whatever object answers at the time of the call. */
function doorTo(target: () => Partial<VeskoAPI> | undefined): VeskoAPI {
  const members = Object.entries(mainTable).map(([name, { kind }]) => {
    const member = (...args: unknown[]) => {
      const there = target()?.[name as keyof VeskoAPI] as Fn | undefined
      if (kind === 'event') return there?.(...args) ?? noop
      if (kind === 'message' || kind === 'sync') return there?.(...args)
      if (!there) return Promise.reject(new Error(ONLY_DESKTOP))
      return Promise.resolve(there(...args)).catch((error: unknown) => {
        throw unwrapped(error)
      })
    }
    return [name, member]
  })
  return Object.fromEntries(members) as VeskoAPI
}

let fake: Partial<VeskoAPI> | undefined

export const bridge: VeskoAPI = doorTo(() => fake ?? window.veskoAPI)

/** Whether this window can do a thing at all; for controls that are hidden or explained where it can't. */
export const canUse = (member: keyof VeskoAPI): boolean => !!(fake ?? window.veskoAPI)?.[member]

/** For tests: the members that a test needs; every other one rejects as if it were missing. `null` ends it. */
export function fakeBridge(members: Partial<VeskoAPI> | null): void {
  fake = members ?? undefined
}
