import type { Page } from '../browser/page'

type Remote = { value?: unknown; description?: string }
type Evaluated = { result: Remote; exceptionDetails?: { text: string; exception?: Remote } }

/** Runs code among the page's own scripts; what it throws fails the call with its message. */
export async function evaluate(page: Page, expression: string, userGesture = false): Promise<unknown> {
  const options = { expression, awaitPromise: true, returnByValue: true, userGesture }
  const { result, exceptionDetails } = await page.send<Evaluated>('Runtime.evaluate', options)
  if (!exceptionDetails) return result.value
  const { exception, text } = exceptionDetails
  const message = String(exception?.description?.split('\n    at ')[0] ?? exception?.value ?? text)
  throw new Error(message.replace(/^Error: /, ''))
}
