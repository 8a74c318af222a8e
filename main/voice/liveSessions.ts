import type { WebContents } from 'electron'
import type { AsrStreamResult, AsrStreamStopReply } from '../../common/records/voice'
import { logLine } from '../base/log'
import type { Asker } from '../base/windows'
import { ASR_RESOURCE } from './doubaoVoice'
import { startStreamAsr, type StreamAsrSession } from './doubaoAsrStream'
import { recordSpeech } from './metered'

interface Session {
  page: WebContents | undefined
  /** Missing while the connection opens; the session then counts as not there yet. */
  handle?: StreamAsrSession
  bytes: number
  begun: number
  lastResult: AsrStreamResult | null
  stopping?: Promise<AsrStreamStopReply>
}

/**
 * Live recognitions by the page's session id. Ids come back when a page opens anew, so whoever has waited must
 * look whether the id still belongs to his session.
 */
const streamAsrSessions = new Map<string, Session>()

/** 16 kHz mono 16-bit. */
const BYTES_PER_SECOND = 32_000

const watched = new WeakSet<WebContents>()

/** A page that is loaded anew knows nothing of its sessions, and their connections are paid by the minute. */
function endWithPage(page: WebContents): void {
  if (watched.has(page)) return
  watched.add(page)
  const end = () => {
    for (const [id, session] of streamAsrSessions) if (session.page === page) void stopLive(id, false)
  }
  page.on('did-navigate', end)
  page.on('destroyed', end)
}

export async function startLive(from: Asker, sessionId: string, apiKey: string): Promise<{ ok: true }> {
  const page = from.window?.webContents
  if (page) endWithPage(page)
  streamAsrSessions.get(sessionId)?.handle?.close()
  const session: Session = { page, bytes: 0, begun: 0, lastResult: null }
  streamAsrSessions.set(sessionId, session)
  const owned = () => streamAsrSessions.get(sessionId) === session
  // The last words of a stopped session still reach the page, but never in the name of its successor.
  const heard = () => owned() || (session.handle && !streamAsrSessions.has(sessionId))

  let handle: StreamAsrSession
  try {
    handle = await startStreamAsr(
      { apiKey },
      {
        onResult(result) {
          if (!heard()) return
          session.lastResult = result
          from.send('asr:stream:result', { sessionId, ...result })
        },
        onError: (message) => heard() && from.send('asr:stream:error', { sessionId, message }),
        onDone() {},
      },
    )
  } catch (error) {
    if (owned()) streamAsrSessions.delete(sessionId)
    throw error
  }
  if (owned()) {
    session.handle = handle
    session.begun = performance.now()
    logLine('asr', `流式开始 session=${sessionId}`)
  } else {
    // Given up while it opened. Nobody owns the connection, and a failure would turn live recognition off for good.
    handle.close()
  }
  return { ok: true }
}

export function pushLive(sessionId: string, pcm: Buffer): boolean {
  const session = streamAsrSessions.get(sessionId)
  if (!session?.handle) return false
  session.bytes += pcm.length
  session.handle.push(pcm)
  return true
}

export async function stopLive(sessionId: string, wait: boolean): Promise<AsrStreamStopReply> {
  const session = streamAsrSessions.get(sessionId)
  if (!session?.handle) {
    streamAsrSessions.delete(sessionId)
    return { ok: false, seconds: 0, result: null }
  }
  // A second stop gets the answer of the first; without waiting it ends the wait of both.
  if (!wait) session.handle.close()
  session.stopping ??= stop(sessionId, session, session.handle)
  return session.stopping
}

async function stop(
  sessionId: string,
  session: Session,
  handle: StreamAsrSession,
): Promise<AsrStreamStopReply> {
  await handle.finish()
  handle.close()
  const seconds = Math.max(1, Math.round(session.bytes / BYTES_PER_SECOND))
  recordSpeech(
    { kind: 'voice-asr', capability: '语音识别', model: ASR_RESOURCE, audioSeconds: seconds },
    session.begun,
    { success: true },
  )
  if (streamAsrSessions.get(sessionId) === session) streamAsrSessions.delete(sessionId)
  logLine('asr', `流式结束 session=${sessionId} ${seconds}s`)
  return { ok: true, seconds, result: session.lastResult }
}
