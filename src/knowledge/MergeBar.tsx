/*
 * Draws the strip for merging a week, from two inputs: the merge data of the week that the caller
 * passes in, and the run that useMerges keeps under the same id. A running merge takes over the
 * whole strip with its progress and a stop button. Otherwise there is a switch between the two
 * kinds of map once a merged one exists, a few words, and at most one button, which shows, starts
 * or repeats the merge. Which map is on the stage is the caller's state, changed through onMerged.
 */
import { Combine } from 'lucide-react'
import { Button } from '../ui/controls/Button'
import { Note, Problem } from '../ui/controls/Note'
import { Progress } from '../ui/controls/Progress'
import { Segmented } from '../ui/controls/Segmented'
import { single } from '../ui/controls/single'
import { forgetMerge, startMerge, stopMerge, useMerges } from './merges'
import type { Week } from './useWeek'
import styles from './KnowledgeBaseView.module.css'

type MergeBarProps = {
  merge: Week['merge']
  /** Whether the merged map is on the stage. */
  merged: boolean
  onMerged: (merged: boolean) => void
}

/** Lets the days of a week become one map, and chooses between both. The days stay readable all the while. */
export function MergeBar({ merge, merged, onMerged }: MergeBarProps) {
  const { id, options, sources, map, missing, left } = merge
  // The run is looked up by merge.id, while startMerge files it under mergedEntryId(options). Both
  // ids have to agree, or the strip misses its own run.
  const run = useMerges((merges) => merges[id])
  // Turning to the merged map also clears the finished or failed run, so its message does not come
  // back later. Turning to the days leaves the run alone.
  const show = (value: boolean) => {
    if (value) forgetMerge(id)
    onMerged(value)
  }
  const start = single(() => void startMerge(options))
  if (run?.state === 'running') {
    // Zero characters means that no text has been reported yet, so the label speaks of reading;
    // from the first count on it speaks of writing.
    const { characters, stopping } = run
    return (
      <div data-act="kbv-merging" className={styles.merge}>
        <Progress
          className={styles.progress}
          value={null}
          label={
            characters
              ? `老师正在写一周总图，已经写了 ${characters} 字。每天的大纲可以先看。`
              : `老师正在读这 ${sources} 份大纲。每天的大纲可以先看。`
          }
        />
        <Button
          size="s"
          data-act="kbv-merge-stop"
          busy={stopping}
          title="不合成了，每天的大纲都还在"
          onClick={single(() => stopMerge(id))}
        >
          停止
        </Button>
      </div>
    )
  }
  // One piece of homework is its own week.
  if (!map && sources < 2) return null
  // With no map, sources 5 and left 2, the words say that the week has 7 outlines, 5 of which fit.
  // The sentence inviting a merge needs left to be 0.
  return (
    <div className={styles.merge}>
      {map && (
        <Segmented
          size="s"
          label="看哪一张图"
          value={merged ? 'merged' : 'days'}
          choices={[
            { value: 'days', label: '每天的大纲', 'data-act': 'kbv-days' },
            { value: 'merged', label: '一周总图', 'data-act': 'kbv-merged' },
          ]}
          onValue={(value) => show(value === 'merged')}
        />
      )}
      {run?.state === 'failed' ? (
        <Problem data-act="kbv-merge-error" className={styles.words}>
          总图没有合成：{run.error}
        </Problem>
      ) : run?.state === 'done' && !merged ? (
        <Note tone="right" className={styles.words}>
          一周总图做好了
        </Note>
      ) : (
        <span className={styles.words}>
          {map
            ? missing > 0 && `有 ${missing} 份新的大纲还不在总图里。`
            : left === 0 && `把这 ${sources} 份大纲合成一张总图，重复的知识点并到一起。`}
          {left > 0 && (
            <span data-act="kbv-merge-left">
              {map
                ? `另外 ${left} 份大纲没放进这张总图。`
                : `这一周有 ${sources + left} 份大纲，一张总图只放得下 ${sources} 份，还有 ${left} 份放不进去。`}
              {!options.subject && '只选一个学科，能放得更全。'}
            </span>
          )}
        </span>
      )}
      {run?.state === 'done' && !merged ? (
        <Button look="main" size="s" data-act="kbv-merge-show" onClick={() => show(true)}>
          看总图
        </Button>
      ) : !map || run?.state === 'failed' ? (
        <Button look="main" size="s" icon={<Combine />} data-act="kbv-merge" onClick={start}>
          {run ? '再试一次' : '合成一周总图'}
        </Button>
      ) : (
        (merged || missing > 0) && (
          <Button size="s" data-act="kbv-merge" title="再合成一次，新图做好以后才换掉这一张" onClick={start}>
            重新合成
          </Button>
        )
      )}
    </div>
  )
}
