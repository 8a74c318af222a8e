// Answers the synchronous requests of a page. Its script stands still at a `debugger` statement meanwhile.
import type { Page } from '../browser/page'
import { answerText, type Question } from '../bridge/link'

type Paused = { callFrames: { callFrameId: string; functionName: string }[] }

export function answerHeldPage(
  page: Page,
  secret: string,
  answer: (question: Question) => Promise<unknown>,
): Promise<unknown> {
  async function serve(callFrameId: string): Promise<void> {
    const evaluate = (expression: string) =>
      page.send<{ result: { value?: string } }>('Debugger.evaluateOnCallFrame', {
        callFrameId,
        expression,
        returnByValue: true,
      })
    const { result } = await evaluate('_question')
    const question = JSON.parse(result.value ?? '{}') as Question
    // Any frame can hold itself in a function of that name, but only the bridge knows the secret.
    if (question.secret !== secret) return
    const value = await answer(question).catch((error: unknown) => console.error(error))
    await evaluate(`answer = ${JSON.stringify(answerText(value))}`)
  }

  page.on('Debugger.paused', ({ callFrames: [frame] }: Paused) => {
    const served = frame?.functionName === 'askHost' ? serve(frame.callFrameId) : Promise.resolve()
    served.catch(() => undefined).finally(() => void page.send('Debugger.resume').catch(() => undefined))
  })
  return page.send('Debugger.enable', { maxScriptsCacheSize: 0 })
}
