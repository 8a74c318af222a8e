/*
 * Shows the photos stored on an assignment as a row of thumbnails, each with its time, the
 * progress read from it if there is one, and a delete button. A click on a thumbnail opens the
 * large view with the whole row as its group. Deleting goes through a confirmation and then
 * through the companion, and the list itself is drawn from the assignment alone, with no copy held
 * here.
 */
import { COMPANION_SHOT_DAYS, MAX_COMPANION_SHOTS } from '../../common/assignment/shots'
import type { Assignment, CompanionShot } from '../../common/records/assignment'
import { shotTimeLabel } from '../../common/time/labels'
import { askConfirm } from '../window/overlays'
import { Picture } from '../images/Picture'
import { imageUrl } from '../images/references'
import { openPhotoFloat } from '../photo/openPhotoFloat'
import { Badge } from '../ui/controls/Badge'
import { ThumbDeleteButton } from '../ui/controls/ThumbDeleteButton'
import { COMPANION_SHOT_MINUTES } from '../assignment/sessionLimits'
import { companion } from './watch'
import styles from './CompanionPane.module.css'

/** What the camera saw of the work, and how far it had got. */
export function PhotoRecord({ assignment }: { assignment: Assignment }) {
  const { companionShots: shots = [] } = assignment
  // Built from shots in the same order and length, so one index serves both lists and group[i]!
  // holds. Numbers shown to the pupil are one higher than the index: shot 0 is called 第 1 张.
  const group = shots.map(({ name, at }, i) => ({
    src: imageUrl(name),
    alt: `过程记录 第 ${i + 1} 张 · ${shotTimeLabel(at)}`,
  }))
  // The number serves the question's wording only. What gets removed is named by the shot itself,
  // since positions can shift while the question waits for its answer.
  const remove = async (shot: CompanionShot, number: number) => {
    const sure = await askConfirm({
      title: '删掉这张过程记录？',
      text: `第 ${number} 张记录会被移除。它不会重新拍回来。`,
      okText: '删除',
      danger: true,
    })
    if (sure) companion.removeShot(assignment, shot)
  }
  return (
    <section data-act="companion-shots" className={styles.record}>
      <header>
        <h3>拍照记录</h3>
        <span data-act="shots-cap">
          共 {shots.length} / {MAX_COMPANION_SHOTS} 张 · 超出覆盖最早的 · 保留 {COMPANION_SHOT_DAYS} 天
        </span>
      </header>
      {shots.length === 0 ? (
        <p className={styles.empty}>
          {`还没有照片：开始做作业当场记一张，之后每 ${COMPANION_SHOT_MINUTES} 分钟一张。每份作业最多 ${MAX_COMPANION_SHOTS} 张（超出会顶掉最早那张），超过 ${COMPANION_SHOT_DAYS} 天自动删。`}
        </p>
      ) : (
        <div className={styles.shots}>
          {shots.map((shot, i) => (
            <div key={`${shot.at} ${shot.name}`} className={styles.shot}>
              <button
                type="button"
                data-act={`companion-shot-${i}`}
                title={`第 ${i + 1} 张 · ${shotTimeLabel(shot.at)}（点开看大图）`}
                onClick={() => openPhotoFloat(group[i]!.src, group[i]!.alt, group)}
              >
                <Picture name={shot.name} alt={`过程记录 第 ${i + 1} 张`} />
                <span>{shotTimeLabel(shot.at)}</span>
              </button>
              {shot.progress && (
                <Badge
                  tone="right"
                  data-act={`companion-shot-progress-${i}`}
                  className={styles.progress}
                >{`做到${shot.progress}`}</Badge>
              )}
              <ThumbDeleteButton
                act={`companion-shot-del-${i}`}
                title={`删掉第 ${i + 1} 张过程记录`}
                onAsk={() => void remove(shot, i + 1)}
              />
            </div>
          ))}
        </div>
      )}
    </section>
  )
}
