import { beforeAll, expect, test } from 'vitest'
import { PAPERS } from '../samples/exercises'
import { startPupil, type Pupil } from './pupil'
import { until } from './harness'

let pupil: Pupil
beforeAll(async () => {
  pupil = await startPupil({ running: true })
})

test('the sample week is read as it was written, and its running work goes on', async () => {
  const { page, ids, chat } = pupil
  const week = await page.evaluate(async () => ({
    homework: await window.veskoAPI!.listAssignments!(),
    wrong: await window.veskoAPI!.listWrongItems!(),
    chat: await window.veskoAPI!.loadChatConversation!(),
  }))
  expect(week.homework.map(({ id }) => id).sort()).toEqual(Object.values(ids).sort())
  const math = week.homework.find(({ id }) => id === ids.math)
  expect(math?.board?.lectureNav?.map(({ verdict }) => verdict)).toEqual([
    'ok',
    'bad',
    'blank',
    'ok',
    'bad',
    'ok',
  ])
  expect(week.wrong.filter(({ assignmentId }) => assignmentId === ids.math).map(({ id }) => id)).toEqual(
    math?.wrongItemIds,
  )
  expect(week.chat?.messages.length).toBeGreaterThan(4)
  await until('the request of the running analysis', () =>
    chat.asks.some(({ prompt }) => prompt.includes(PAPERS.density.title)),
  )
  const jobs = await page.evaluate(() => window.veskoAPI!.jobSnapshot!())
  expect(jobs).toMatchObject({ running: 'jweekphysics', ids: ['jweekrecite'] })
})
