/*
 * Checks the wording for background work in two halves: `workPhrase` for a job that waits or runs,
 * `workEnd` for one that has stopped.
 */
import { expect, test } from 'vitest'
import type { Job } from '../../common/records/job'
import { workEnd, workPhrase } from './work'

const job = (status: Job['status'], label = '', error?: string) =>
  ({ status, progress: { done: 1, total: 4, label }, error }) as Job

// The first row that fits wins: `分析·读图 2/4·800字` also begins with `分析`, yet must give the photo
// count.
test.each([
  [job('queued'), 2, '排队中，前面还有 2 个'],
  [job('running', '分析·读图 2/4·800字'), 0, '正在看照片 2/4'],
  [job('running', '分析·边学边练·知识大纲·自测 1749字·12s'), 0, '正在整理学习内容'],
  [job('running', '批改·第 2 页讲评完成'), 0, '正在看你的作答'],
  [job('running', '生成错点讲课脚本'), 0, '正在准备讲解'],
])('running work is one short phrase: %#', (work, ahead, phrase) =>
  expect(workPhrase(work, ahead)).toBe(phrase),
)

test('an end without success is told in words that a pupil can read', () => {
  expect(workEnd(job('done'))).toBeUndefined()
  expect(workEnd(job('failed', '', '这份作业还没有上传题目照片'))).toBeUndefined()
  expect(workEnd(job('failed', '', '已取消'))).toEqual({ stopped: true, text: '已停止' })
  // What he can mend himself is the last thing to keep from him.
  const broken = '第 1 张照片打不开，删掉或换一张'
  // The leading `讲评报告没生成：` goes, and the photo to mend stays.
  expect(workEnd(job('failed', '', `讲评报告没生成：${broken}`))?.text).toBe(`上次没成功：${broken}`)
  const half = '思维导图：只写出一半，还是原来的那一份'
  // Here the reason is taken out of its brackets.
  expect(workEnd(job('failed', '', `这一轮没能生成出内容（${half}）`))?.text).toBe(`上次没成功：${half}`)
  const offline = '这一轮没能生成出内容（思维导图：fetch failed；知识清单：fetch failed）'
  expect(workEnd(job('failed', '', offline))?.text).toBe('上次没成功：网络没有连上，请检查网络后再试')
})
