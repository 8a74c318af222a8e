// Pages from anywhere may use camera, microphone and clipboard without a question, as far as their session allows it:
// the application's own may come from a development server.
import type { Page } from '../browser/page'
import type { Session } from '../session'

const NAMES: Record<string, string[]> = {
  media: ['audioCapture', 'videoCapture'],
  'clipboard-read': ['clipboardReadWrite'],
  'clipboard-sanitized-write': ['clipboardSanitizedWrite'],
  notifications: ['notifications'],
  'screen-wake-lock': ['wakeLockScreen'],
}

export async function grantPermissions(page: Page, session: Session, contents: unknown): Promise<void> {
  const names = Object.keys(NAMES)
  const allowed = await Promise.all(names.map((name) => session.allows(contents, name)))
  const permissions = names.filter((_, index) => allowed[index]).flatMap((name) => NAMES[name] ?? [])
  await page.sendBrowser('Browser.grantPermissions', { permissions })
}
