import tls from 'node:tls'
import { errorText, logLine } from '../base/log'

/** Older versions of Node lack both. */
interface Roots {
  getCACertificates(kind: 'default' | 'system'): string[]
  setDefaultCACertificates(certificates: readonly string[]): void
}

/**
 * Virus scanners and school networks look into encrypted connections, and sign them with a root that only the system
 * knows. It counts for every connection of this process from here on, beside the roots that Node brings along.
 */
export function trustSystemRoots(roots: Partial<Roots> = tls as typeof tls & Partial<Roots>): void {
  if (!roots.getCACertificates || !roots.setDefaultCACertificates) return
  const start = performance.now()
  try {
    const all = [...roots.getCACertificates('default'), ...roots.getCACertificates('system')]
    roots.setDefaultCACertificates([...new Set(all)])
    logLine('services', `系统信任的根证书已读入，用时 ${Math.round(performance.now() - start)} 毫秒`)
  } catch (error) {
    logLine('services', `⚠️ 系统信任的根证书没能读入：${errorText(error)}`)
  }
}
