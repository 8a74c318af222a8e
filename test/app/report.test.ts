/*
 * Opens the application as a pupil and checks the report room against three things: the stored
 * files, the requests that reach the chat service, and what the page shows. The tests share one
 * pupil and one running talk, so they build on each other in their order, and the last one counts
 * the questions that the earlier ones asked. Expected figures are worked out here from the JSON
 * files, while the page's own figures are read from the system prompt sent to the model.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import type { Assignment } from '../../common/records/assignment'
import type { ReportSession } from '../../common/records/conversation'
import type { OpEntry } from '../../common/records/ledger'
import type { WrongItem } from '../../common/records/study'
import { todayStr } from '../../common/time/date'
import { until } from './harness'
import { startPupil, type Pupil } from './pupil'

let pupil: Pupil
beforeAll(async () => (pupil = await startPupil()))

/**
 * Takes the first match, since a locator that finds several elements refuses to be clicked.
 */
const act = (name: string) => pupil.page.locator(`[data-act="${name}"]`).first()
const preset = (id: string) => pupil.page.locator(`[data-act="rp-side"] [data-id="${id}"]`)
const asksWith = (text: string) => pupil.chat.asks.filter(({ user }) => user.includes(text))
const idle = () => act('rp-send').waitFor()

/** Every stored record of the user's folder whose path fits. */
function stored<T>(path: RegExp): T[] {
  // The whole tree is walked on each call, so a caller that polls sees what was written meanwhile.
  // Backslashes become slashes first, which lets one pattern fit the paths of every platform.
  const root = pupil.app.dataDir
  return readdirSync(root, { recursive: true, encoding: 'utf8' })
    .filter((file) => path.test(file.replaceAll('\\', '/')))
    .flatMap((file) => {
      // Three shapes come out as one list: a bare array, an object with its list under data, and a
      // single record, which becomes a list of one.
      const value = JSON.parse(readFileSync(join(root, file), 'utf8')) as T[] | { data: T[] }
      return Array.isArray(value) ? value : (value.data ?? [value as T])
    })
}

/** The figures of the last seven days, counted from the files by other means than the page's. */
function countedLines(): string[] {
  // Six days back plus today make seven. On 3 March 2026 this gives 25 February, because setDate
  // rolls over into the month before.
  const first = todayStr(new Date().setDate(new Date().getDate() - 6))
  const inside = (date: string) => date >= first
  const assignments = stored<Assignment>(/assignments\/index\.json$/)
  const wrong = stored<WrongItem>(/wrongbook\/index\.json$/).filter(({ date }) => inside(date))
  const ops = stored<OpEntry>(/oplog\/[\d-]+\.json$/).filter(
    ({ action, at }) => !action.startsWith('nav.') && inside(todayStr(at)),
  )
  // Nobody recited beside the companion.
  const work = assignments.flatMap(({ id, companionLog = [], practice }) => [
    ...companionLog.map(({ startedAt, endedAt }) => ({ id, at: startedAt, ms: endedAt - startedAt })),
    ...(practice?.logs ?? []).map(({ at, stats }) => ({ id, at, ms: stats.ms })),
  ])
  // An entry belongs to the day of its at, which for the companion is the start, so a session over
  // midnight counts for the day it began. Entries without a positive length are dropped.
  const week = work.filter(({ at, ms }) => ms > 0 && inside(todayStr(at)))
  // Each entry is rounded before the sum is made: two of 90 seconds give 2 + 2 = 4 minutes, not 3.
  const minutes = week.map(({ ms }) => Math.round(ms / 60_000))
  // What he asks the room itself is no question about his studies, and what only answers the tutor is none at all.
  const asked = new Set(
    stored<ReportSession>(/(chat\/session|conversations\/[\d-]+|kb\/\w+-\w+)\.json$/)
      .flatMap(({ messages }) => messages)
      .filter(({ role, text }) => role === 'user' && !text.startsWith('也是过去，所以'))
      .map(({ id }) => id),
  )
  const of = (state: string) => wrong.filter((item) => item.state === state).length
  return [
    `- 统计范围：最近 7 天（${first} 起，含今天）`,
    `- 条数：${asked.size} 条`,
    `- 这段范围内的作业：${assignments.filter(({ date }) => inside(date)).length} 份（按作业登记的日期算）`,
    `- 操作：${ops.length} 条，涉及 ${new Set(ops.map(({ assignmentId }) => assignmentId)).size} 份作业`,
    `- 错题：${wrong.length} 条（待复习 ${of('open')} 条 / 已掌握 ${of('mastered')} 条，掌握率 ${((of('mastered') / wrong.length) * 100).toFixed(1)}%）`,
    `- 计时段数：${week.length} 段，涉及 ${new Set(week.map(({ id }) => id)).size} 份作业`,
    `- 合计用时：${minutes.reduce((a, b) => a + b)} 分钟（约 ${(minutes.reduce((a, b) => a + b) / 60).toFixed(1)} 小时）`,
  ]
}

test('a question that is faster than the disk is answered with the facts of the stored records', async () => {
  const { page } = pupil
  // Counted before the room is opened, so that nothing the test does afterwards gets into the
  // expected figures.
  const lines = countedLines()
  await act('nav-report').waitFor()
  // Before the room could read anything.
  await page.evaluate(async () => {
    // Both clicks happen inside the page, because a round trip to the test between them would give
    // the room time to load. A missing element is passed over silently, hence the wait for the
    // button beforehand.
    const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click()
    press('[data-act="nav-report"]')
    while (!document.querySelector('[data-act="rp-side"]')) await new Promise(requestAnimationFrame)
    press('[data-act="rp-side"] [data-id="weekOverview"]')
  })
  await until('the question', () => asksWith('这周（最近 7 天）').length > 0)
  const [{ system, messages }] = asksWith('这周（最近 7 天）') as [(typeof pupil.chat.asks)[0]]
  // Each expected line must stand in the prompt as a whole line; further lines and another order
  // do no harm.
  expect(system.split('\n')).toEqual(expect.arrayContaining(lines))
  // What was said before is there, above the question and on the way to the model.
  expect(messages.filter(({ role }) => role !== 'system').map(({ content }) => content)[0]).toBe(
    '我这周哪一科错得最多？',
  )
  await idle()
  await page.getByText('我这周哪一科错得最多？').waitFor()
})

test('an answer is interrupted, goes on, is read aloud and its chart exported', async () => {
  const { page, chat, speech, app } = pupil
  const chart = '```html\n<svg viewBox="0 0 600 60" width="100%"><text y="30">掌握 4</text></svg>\n```'
  // The reply stalls after this sentence, which leaves the stop button there to be pressed.
  chat.when('反复出现的错因', { text: '错因集中在**单位换算**。', ending: 'stall' })
  await preset('repeat').click()
  await page.getByText('错因集中在').waitFor()
  await act('rp-stop').click()
  // This answer is given only if the request to go on carries the interrupted text, bold marks
  // included.
  chat.when(({ prompt }) => prompt.includes('错因集中在**单位换算**。'), `\n\n${chart}`)
  await act('report-go-on').click()
  await idle()
  const said = page.locator('[data-role="ai"]').last()
  await said.frameLocator('iframe').getByText('掌握 4').waitFor()
  // The first half must still be in the same message as the chart, with its asterisks turned into
  // formatting.
  expect(await said.textContent()).toContain('错因集中在单位换算')

  // Compared with the count before the click, so earlier requests for speech can't pass for this
  // one.
  const read = () => speech.requests.filter(({ path }) => path.includes('tts')).length
  const before = read()
  await said.locator('[data-act="report-speak"]').click()
  await until('the answer to be read aloud', () => read() > before)

  const file = join(app.home, '错因.pdf')
  // The answer for the file dialog has to be ready before the export opens it.
  await app.control.answerDialog([file])
  await said.locator('[data-act=html-download]').click()
  await act('html-pdf').click()
  await page.getByText(`已保存到 ${file}`).waitFor()
  expect(readFileSync(file, 'latin1').slice(0, 5)).toBe('%PDF-')
})

test('own questions are kept, and Escape leaves one layer after the other', async () => {
  const { page } = pupil
  await act('rp-add').click()
  await act('rp-edit-label').fill('单词背了吗')
  await act('rp-edit-question').fill('英语单词抄了几次？')
  await act('rp-edit-save').click()
  await page.getByText('单词背了吗').click()
  await until('the own question', () => asksWith('英语单词抄了几次').length > 0)
  await idle()

  await act('report-qalog').click()
  await act('qa-table').waitFor()
  await page.keyboard.press('Escape')
  // The upper layer must be gone before the next Escape, or both presses could meet the same one.
  await act('report-fs').waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
  await act('report').waitFor({ state: 'detached' })
  const questions = () =>
    stored<ReportSession>(/report\/ask\.json$/)[0]!.messages.filter(({ role }) => role === 'user')
  await until('the talk to be stored', () => questions().at(-1)?.text === '英语单词抄了几次？')
  // One question from before, two presets and the own one make four; going on with the stopped
  // answer adds none.
  expect(questions()).toHaveLength(4)
})
