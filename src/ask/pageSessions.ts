/** The conversations about the pages of assignments that are open, whichever board shows them. */
import { create } from 'zustand'
import { bridge } from '../bridge'
import { keepReading } from '../window/keepReading'
import { PageSession, type EarlierPlace } from './PageSession'

const sessions = new Map<string, PageSession>()
/** How many hosts show an assignment. */
const hosts = new Map<string, number>()

type Counts = Readonly<Record<string, number>>

/** By assignment and block, how many messages were stored when the assignment was opened. */
export const useStoredCounts = create<Readonly<Record<string, Counts>>>(() => ({}))

/** Two boards of the same page share one conversation, so that neither writes over the other. */
export function pageSession(assignmentId: string, block: string, earlier?: EarlierPlace): PageSession {
  const key = `${assignmentId}::${block}`
  let session = sessions.get(key)
  if (!session) sessions.set(key, (session = new PageSession(assignmentId, block, earlier)))
  return session
}

export const sessionsOf = (assignmentId: string): PageSession[] =>
  [...sessions.values()].filter((session) => session.assignmentId === assignmentId)

const counting = (assignmentId: string) =>
  keepReading({
    what: '问答条数',
    read: () => bridge.listKbSessions(assignmentId),
    take: (rows) => {
      const counts = Object.fromEntries(rows.map(({ block, messageCount }) => [block, messageCount]))
      useStoredCounts.setState({ [assignmentId]: counts })
    },
  })

/** Keeps the conversations of an assignment at hand. After the last host each goes once it is answered and stored. */
export function holdSessions(assignmentId: string): () => void {
  hosts.set(assignmentId, (hosts.get(assignmentId) ?? 0) + 1)
  const count = counting(assignmentId)
  void count.refresh()
  return () => {
    count.stop()
    hosts.set(assignmentId, hosts.get(assignmentId)! - 1)
    for (const session of sessionsOf(assignmentId)) void letGo(session)
  }
}

async function letGo(session: PageSession): Promise<void> {
  const stored = await session.settle()
  if (stored && !hosts.get(session.assignmentId)) {
    sessions.delete(`${session.assignmentId}::${session.block}`)
  }
}

// The window may close before a conversation's own time to be stored has come.
window.addEventListener('pagehide', () => sessions.forEach((session) => session.leave()))
