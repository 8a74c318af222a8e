import { ipcMain, type IpcMainEvent, type IpcMainInvokeEvent } from 'electron'
import type {
  MessageChannel,
  Messages,
  RequestChannel,
  Requests,
  SyncChannel,
  SyncRequests,
} from '../../common/bridge/contract'
import { cameraTable, historyTable, mainTable } from '../../common/bridge/tables'
import { whenFree } from '../base/busy'
import { isDiskFault, isFileError, storedFileText } from '../base/diskError'
import { inLine } from '../base/inLine'
import { errorText, logLine } from '../base/log'
import { isStale } from '../base/staleness'
import { askerOf, roleOf, type Asker, type WindowRole } from '../base/windows'

const channelsOf = (table: Record<string, { channel: string }>) =>
  new Set(Object.values(table).map((member) => member.channel))

const reachable: Record<WindowRole, Set<string>> = {
  main: channelsOf(mainTable),
  camera: channelsOf(cameraTable),
  history: channelsOf(historyTable),
}

const bound = new Set<string>()

/**
 * Only the top frame of one of our own windows may ask, and only on the channels of that window's bridge: a
 * page written by a model runs in a frame below it and must reach nothing.
 */
function admits(event: IpcMainEvent | IpcMainInvokeEvent, channel: string): boolean {
  const role = roleOf(event.sender)
  const top = event.senderFrame !== null && event.senderFrame === event.sender.mainFrame
  if (role && top && reachable[role].has(channel)) return true
  logLine('ui', `拒绝了不该来的请求 ${channel}（窗口=${role ?? '未知'}，${top ? '主页面' : '内嵌页面'}）`)
  return false
}

type Awaitable<T> = T | Promise<T>

type Handler<C extends RequestChannel> = (
  from: Asker,
  ...args: Parameters<Requests[C]>
) => Awaitable<ReturnType<Requests[C]>>

function fail(channel: string, error: unknown): never {
  if (!isDiskFault(error) && !isFileError(error)) throw error
  logLine('ui', `${channel} 读写文件失败：${errorText(error)}`)
  throw new Error(storedFileText(error), { cause: error })
}

/** Binds a request channel; what the handler raises fails the page's request with its message. */
export function handle<C extends RequestChannel>(channel: C, handler: Handler<C>): void {
  bind(channel, handler, (answer) => answer())
}

function bind<C extends RequestChannel>(
  channel: C,
  handler: Handler<C>,
  run: (answer: () => Awaitable<ReturnType<Requests[C]>>) => Awaitable<ReturnType<Requests[C]>>,
): void {
  bound.add(channel)
  ipcMain.handle(channel, (event, ...args) => {
    if (!admits(event, channel)) throw new Error('这个请求不是从应用自己的页面发出的')
    try {
      const reply = run(() => handler(askerOf(event.sender), ...(args as Parameters<Requests[C]>)))
      return reply instanceof Promise ? reply.catch((error: unknown) => fail(channel, error)) : reply
    } catch (error) {
      return fail(channel, error)
    }
  })
}

/** The same for a request that only reads stored files: while another program holds one, the answer waits. */
export function handleRead<C extends RequestChannel>(channel: C, handler: Handler<C>): void {
  bind(channel, handler, whenFree)
}

/** For requests about stored files that keep their order, also when they have to wait. */
export function handleInLine<C extends RequestChannel>(line: string, channel: C, handler: Handler<C>): void {
  bind(channel, handler, (answer) => inLine(line, answer))
}

/** The same for what changes them. */
export function handleChange<C extends RequestChannel>(line: string, channel: C, handler: Handler<C>): void {
  handleInLine(line, channel, upToDate(handler))
}

/** For a request that changes the tables, which have an order of their own. */
export function handleRecords<C extends RequestChannel>(channel: C, handler: Handler<C>): void {
  handle(channel, upToDate(handler))
}

/**
 * Refuses a page of before an import: it still shows the old homework, and under the same number there may be other by
 * now.
 */
function upToDate<C extends RequestChannel>(handler: Handler<C>): Handler<C> {
  return (from, ...args) => {
    if (isStale(from)) throw new Error('数据刚刚从备份导入，页面还没有重新加载，这次改动没有保存')
    return handler(from, ...args)
  }
}

/** Binds a one-way message; its failures are logged, since nobody waits for an answer. */
export function listen<C extends MessageChannel>(
  channel: C,
  listener: (from: Asker, ...args: Parameters<Messages[C]>) => void,
): void {
  bound.add(channel)
  ipcMain.on(channel, (event, ...args) => {
    if (!admits(event, channel)) return
    try {
      listener(askerOf(event.sender), ...(args as Parameters<Messages[C]>))
    } catch (error) {
      logLine('ui', `单向消息 ${channel} 处理失败：${errorText(error)}`)
    }
  })
}

/** Binds a synchronous request; the page is held until the listener returns, whatever happens in it. */
export function answer<C extends SyncChannel>(
  channel: C,
  listener: (from: Asker, ...args: Parameters<SyncRequests[C]>) => void,
): void {
  bound.add(channel)
  ipcMain.on(channel, (event, ...args) => {
    try {
      if (admits(event, channel)) {
        listener(askerOf(event.sender), ...(args as Parameters<SyncRequests[C]>))
      }
    } catch (error) {
      logLine('ui', `同步请求 ${channel} 处理失败：${errorText(error)}`)
    }
    event.returnValue = true
  })
}

/** Fails the start when no feature has bound something that a page can ask for. */
export function requireBound(): void {
  const members = [mainTable, cameraTable, historyTable].flatMap((table) => Object.values(table))
  const missing = members.filter(({ kind, channel }) => kind !== 'event' && !bound.has(channel))
  if (missing.length) throw new Error(`没有功能接管请求 ${missing.map(({ channel }) => channel).join('、')}`)
}
