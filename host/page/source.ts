// Makes the two scripts that run in a window before its page does.
import { randomBytes } from 'node:crypto'
import { isHeadless } from '../browser/launch'
import { BOOT } from '../pages/address'
import { bridgeAddress, schemeAddress } from '../pages/server'
import { fetchableSchemes } from '../schemes'
import type { PageSettings } from './settings'
import { installMainWorld, joinWorlds } from './worlds'

/**
 * The browser runs such scripts in every frame, also in those that show foreign content. There the bridge must not
 * even start, so its code stands behind a test for the top frame.
 */
const TOP = `window === window.top && location.protocol !== 'about:' && !location.pathname.startsWith('${BOOT}')`

export function bridgeSource(code: string, token: string): { main: string; bridge: string } {
  const settings: Omit<PageSettings, 'document'> = {
    socket: bridgeAddress(token),
    secret: token,
    mark: randomBytes(9).toString('hex'),
    schemes: fetchableSchemes(),
    schemeAddress: schemeAddress(''),
    seen: !isHeadless(),
  }
  const main = `if (${TOP}) (${installMainWorld})(${JSON.stringify(settings.mark)}, ${joinWorlds})`
  const bridge = `if (${TOP}) {
globalThis.__host = { ...${JSON.stringify(settings)}, document: Math.random().toString(36).slice(2) }
${code}
}`
  return { main, bridge }
}
