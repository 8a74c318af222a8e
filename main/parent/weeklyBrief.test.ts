import { expect, test, vi } from 'vitest'
import { WEEKLY_ASK_LINE } from '../../common/parent/weeklyAsk'
import { openTestBed } from '../testing/testBed'
import { askWeeklyBrief } from './weeklyBrief'

vi.mock('electron', async (original) =>
  (await import('../testing/testPage')).withPage(original as () => Promise<unknown>),
)

test('the brief is written from the facts alone, and an empty one is a failure', async () => {
  const { chat, configure, usage } = await openTestBed()
  chat.when(WEEKLY_ASK_LINE, '\n这周很稳。\n')
  expect(await askWeeklyBrief('')).toBe('这周很稳。')
  const { messages, model } = chat.asks[0]!
  expect(messages.map(({ role }) => role)).toEqual(['system', 'system', 'user'])
  expect(messages[1]!.content).toBe('近 7 天事实清单（唯一数据来源）：\n')
  expect([model, usage[0]!.capability]).toEqual(['llm', '近7天学情周报'])

  chat.when(WEEKLY_ASK_LINE, ' \n')
  await expect(askWeeklyBrief('事实')).rejects.toThrow('模型没有返回内容')
  configure({ llmApiKey: '' })
  await expect(askWeeklyBrief('事实')).rejects.toThrow('未配置火山方舟 API Key')
  expect(chat.asks).toHaveLength(3)
})

test('politeness, a refusal and half a sentence don’t reach the parents', async () => {
  const { chat } = await openTestBed()
  chat.when(WEEKLY_ASK_LINE, '好的，以下是为您整理的周报：\n\n这周很稳。')
  expect(await askWeeklyBrief('事实')).toBe('这周很稳。')
  chat.when(WEEKLY_ASK_LINE, { text: '这周很稳。数学', finish: 'length' })
  expect(await askWeeklyBrief('事实')).toBe('这周很稳。')
  chat.when(WEEKLY_ASK_LINE, '抱歉，我无法完成这个请求。')
  await expect(askWeeklyBrief('事实')).rejects.toThrow('模型没有返回内容')
})
