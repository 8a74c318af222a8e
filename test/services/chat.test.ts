import { afterEach, beforeEach, expect, test } from 'vitest'
import { readJson } from '../../common/replies/json'
import { SiliconFlowClient } from '../../main/services/llmClient'
import { PROMPT_DEFS } from '../../main/prompts/catalog'
import { fillPrompt } from '../../main/prompts/fill'
import { startChatService, type ChatService } from './chat'

let service: ChatService
beforeEach(async () => {
  service = await startChatService()
})
afterEach(() => service.close())

const ask = (system: string, user: string) =>
  new SiliconFlowClient(service.url, 'k').chat([
    { role: 'system', content: system },
    { role: 'user', content: user },
  ])

test('without a script every prompt gets a reply in the form it demands', async () => {
  for (const { id, default: text, formatContract = '' } of PROMPT_DEFS) {
    // The reply to `recite.cores` parses the user turn as JSON, so plain text would fail there.
    const user = id === 'recite.cores' ? '{"paragraphs":["床前明月光，疑是地上霜。"]}' : '请开始'
    const reply = await ask(fillPrompt(text, { minutes: '3', content: '正文' }), user)
    expect(reply, id).not.toBe('')
    // Retired prompts are never sent, and the analyst draws only when a chart is asked for.
    if (/已下架|已弃用/.test(PROMPT_DEFS.find((def) => def.id === id)!.desc) || id === 'report.analyst')
      continue
    // A fence named in the contract decides the check; bare JSON is expected only where no fence
    // is demanded.
    const fence = /必须输出 ```(\w+)/.exec(formatContract)?.[1]
    if (fence) expect(reply, id).toContain('```' + fence)
    if (/JSON/.test(formatContract) && !fence) expect(readJson(reply), id).toBeTypeOf('object')
  }
})

test('scripts are picked by the prompt, the latest first', async () => {
  // The first question matches both scripts, so only their order can decide it.
  service.when('数学', '先')
  service.when(/数学.*方程/, '后')
  expect([await ask('', '数学：方程'), await ask('', '数学：图形')]).toEqual(['后', '先'])
})
