/** What a pupil reads about background work: one short phrase, and why it ended when it didn't succeed. */
import { CANCELLED, type Job } from '../../common/records/job'
import { jobErrorText } from '../window/requestError'
import { lacksPhotos } from './display'

/** Steps run side by side and each reports its own, which as it stands would change with every second. */
const PHRASES: readonly [RegExp, (match: RegExpExecArray) => string][] = [
  [/读图 (\d+\/\d+)/, ([, pages]) => `正在看照片 ${pages}`],
  [/^批改/, () => '正在看你的作答'],
  [/讲课脚本/, () => '正在准备讲解'],
  [/^分析/, () => '正在整理学习内容'],
]

export function workPhrase({ status, progress }: Job, ahead = 0): string {
  if (status === 'queued') return ahead > 0 ? `排队中，前面还有 ${ahead} 个` : '排队中，马上开始'
  for (const [pattern, phrase] of PHRASES) {
    const match = pattern.exec(progress.label)
    if (match) return phrase(match)
  }
  return progress.label || '正在处理'
}

/** In per cent; nothing while it can't be told, as at the beginning. */
export const workShare = ({ status, progress: { done, total } }: Job): number | null =>
  status !== 'queued' && done > 0 && total > 0 ? (done / total) * 100 : null

/** How a job ended that didn't succeed. What the pupil stopped himself is no failure. */
export function workEnd({ status, error }: Job): { stopped: boolean; text: string } | undefined {
  if (status !== 'failed' || lacksPhotos(error)) return undefined
  if (error === CANCELLED) return { stopped: true, text: '已停止' }
  // That is said already, and what it names is called otherwise on the screen.
  const reason =
    error &&
    jobErrorText(error)
      .replace(/^讲评报告没生成：/, '')
      .replace(/^这一轮没能生成出内容（(.*?)）?$/, '$1')
  return { stopped: false, text: `上次没成功${reason ? `：${reason}` : ''}` }
}
