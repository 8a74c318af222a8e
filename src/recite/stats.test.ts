import { expect, test } from 'vitest'
import type { ReciteLog } from '../../common/records/assignment'
import { durationSecondsText, reciteStats, reciteSummaryLines } from './stats'

const log = (ms: number, peeks: number): ReciteLog => ({
  kind: 'recite',
  at: 1,
  readChars: 20,
  stats: {
    paragraphs: 2,
    items: [{ i: 0, reads: 1, modes: [{ key: 'odd', ms, flips: 9 }], peeks, peekMs: 1200 * peeks }],
    ms,
    pauses: 1,
    rounds: 1,
  },
})

test('recitations are added up and told', () => {
  const stats = reciteStats([
    log(20_000, 2),
    log(100_000, 2),
    { kind: 'recite', at: 1, readChars: 5 } as ReciteLog,
  ])
  expect(stats).toMatchObject({ minutes: 2, paragraphs: 2, peekSeconds: 5, readChars: 45 })
  expect(reciteSummaryLines(stats)).toEqual([
    '这次背诵一共 2 分钟（中途暂停 2 次，那段时间不计入）。',
    '从头到尾重新起了 2 轮。',
    '遮罩翻开了 4 次，合计 5 秒（说明有几处卡住了，自己在找提示）。',
    '出声朗读 45 个字。',
  ])
  expect(reciteSummaryLines(reciteStats([log(20_000, 0)]))).toContain('遮罩翻开了 0 次。')
  expect(reciteSummaryLines(reciteStats(undefined))).toEqual(['这次背诵还没有留下记录。'])
  expect([59_499, 60_000, 61_000].map(durationSecondsText)).toEqual(['59 秒', '1 分钟', '1 分 1 秒'])
})
