import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import type { KbSession } from '../../common/records/conversation'
import { until } from './harness'
import { startPupil, type Pupil } from './pupil'

let pupil: Pupil
beforeAll(async () => (pupil = await startPupil()))

const act = (name: string) => pupil.page.locator(`[data-act="${name}"]`).first()
const open = (id: string) => pupil.page.locator(`[data-assign="${id}"]`).getByRole('heading').click()
const asksWith = (text: string) => pupil.chat.asks.filter(({ user }) => user.includes(text))

async function ask(text: string): Promise<void> {
  await act('kb-input').fill(text)
  await act('kb-send').click()
}

test('a question about a page is answered and kept, also when the pupil turns to other homework at once', async () => {
  const { page, ids, chat } = pupil
  chat.when('斜边怎么求', { text: '先想想哪条公式把三条边连在一起。', piece: 2, everyMs: 60 })
  await open(ids.math)
  await act('board-ask').click()
  await ask('第 3 题的斜边怎么求？')
  await until('the question to arrive', () => asksWith('斜边怎么求').length > 0)
  await open(ids.recite)
  await act('board-ask').click()
  await act('kb-msgs').waitFor()
  expect(await act('kb-msgs').textContent()).not.toContain('斜边')

  const stored = () => {
    const folder = pupil.app.dataDir
    const name = readdirSync(folder, { recursive: true, encoding: 'utf8' }).find((file) =>
      file.includes(`${ids.math}__companion.json`),
    )
    return name ? (JSON.parse(readFileSync(join(folder, name), 'utf8')) as KbSession).messages : []
  }
  await until('the answer to be stored', () => {
    const messages = stored()
    return messages[1]?.text === '先想想哪条公式把三条边连在一起。' && !messages[1].truncated
  })
  await open(ids.math)
  await act('board-ask').click()
  await page.getByText('先想想哪条公式把三条边连在一起。').waitFor()
  // The model was given the homework itself and the rule not to begin with the answer.
  expect(asksWith('斜边怎么求')[0]!.system).toContain('<资料 页="作业要求与作业内容">')
})

test('selected text becomes a question, and a cut answer goes on', async () => {
  const { page, chat } = pupil
  chat.when('有点没懂', { text: '勾股定理说的是', finish: 'length' })
  chat.when(
    (request) => /继续|接着/.test(request.prompt) && request.prompt.includes('勾股定理说的是'),
    '直角三角形的三条边。',
  )
  await act('board-tab-content').click()
  await page.getByText('勾股定理').last().click({ clickCount: 3 })
  await act('sel-ask').click()
  await act('kb-focus-clear').waitFor()
  await ask(await act('kb-input').inputValue())
  await act('kb-continue').click()
  await page.getByText('勾股定理说的是直角三角形的三条边。').waitFor()
  expect(await act('kb-continue').count()).toBe(0)
})
