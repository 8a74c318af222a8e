import { useState } from 'react'
import { PAGE_SIDE } from '../../common/images/sides'
import type { HomeworkMarkPage, HomeworkMarkQuestion } from '../../common/records/assignment'
import { smallUrl, useImageUrl } from '../images/references'
import { cx } from '../ui/controls/cx'
import { Note, Problem } from '../ui/controls/Note'
import { answerMarkPosition, polygonPoints, questionNumberPosition, type Size } from './positions'
import { answerDisputed, answerIsCorrect, questionVerdict } from './verdicts'
import styles from './MarkedPage.module.css'

type MarkedPageProps = {
  page: HomeworkMarkPage
  index: number
  title: string
  /** The tab where photos are handed in. */
  submit: string
  /** Those of this page. */
  questions: readonly HomeworkMarkQuestion[]
  /** What the marking left out of the page; empty when nothing. */
  gap: string
  /** The picture's own size, once it has loaded. */
  size: Size | undefined
  onSize: (name: string, size: Size) => void
  selected: number | undefined
  onSelect: (no: number) => void
}

/** The picture that the marks belong to: their corners are pixels of the corrected one. */
export const pictureOf = ({ source, corrected }: HomeworkMarkPage): string => corrected ?? source

/** One photo with what the marking found on it. */
export function MarkedPage({
  page,
  index,
  title,
  submit,
  questions,
  gap,
  size,
  onSize,
  ...picking
}: MarkedPageProps) {
  const name = pictureOf(page)
  const whole = useImageUrl(name)
  // Marks are measured in pixels of the whole picture.
  const url = questions.length || page.corrected ? whole : smallUrl(whole, PAGE_SIDE)
  const [broken, setBroken] = useState('')
  return (
    <figure data-act="hw-photo" data-page={index} className={styles.page}>
      <div className={styles.photo}>
        <img
          src={url}
          alt={`${title || '作业'} 第 ${index + 1} 张`}
          draggable={false}
          hidden={broken === url}
          onError={() => setBroken(url)}
          onLoad={({ currentTarget: { naturalWidth: w, naturalHeight: h } }) => {
            if (w && h && (w !== size?.w || h !== size.h)) onSize(name, { w, h })
          }}
        />
        {size && broken !== url && (
          <Marks questions={questions} size={size} corrected={!!page.corrected} {...picking} />
        )}
      </div>
      {broken === url && (
        <Problem>
          {`这张照片暂时打不开，过一会儿会自动再试。一直不出来，可以在「${submit}」里重新上传。`}
        </Problem>
      )}
      {gap && broken !== url && <Note data-act="hw-gap">{gap}</Note>}
      {!page.corrected && questions.length > 0 && (
        <figcaption>这张没拿到服务端的矫正图，所以不画题框（避免框落到别处）</figcaption>
      )}
    </figure>
  )
}

type MarksProps = Pick<MarkedPageProps, 'questions' | 'selected' | 'onSelect'> & {
  size: Size
  corrected: boolean
}

function Marks({ questions, size: { w, h }, corrected, selected, onSelect }: MarksProps) {
  return (
    <>
      {corrected && questions.some(({ points }) => points.length >= 3) && (
        <svg viewBox={`0 0 ${w} ${h}`} preserveAspectRatio="none" aria-hidden className={styles.boxes}>
          {questions.map((question) => {
            const { no, points, answers } = question
            return (
              <g key={no} data-on={no === selected || undefined} onClick={() => onSelect(no)}>
                {points.length >= 3 && (
                  <polygon
                    data-act="hw-box"
                    data-no={no}
                    points={polygonPoints(points)}
                    className={styles[questionVerdict(question)]}
                  />
                )}
                {answers.map(
                  (answer, i) =>
                    answer.points.length >= 3 && (
                      <polygon
                        key={i}
                        data-act="hw-abox"
                        data-no={no}
                        data-i={i}
                        data-correct={answerIsCorrect(question, i) ? '1' : '0'}
                        points={polygonPoints(answer.points)}
                        className={cx(
                          styles.answer,
                          answerIsCorrect(question, i) ? styles.ok : styles.bad,
                          answerDisputed(question, i) && styles.disputed,
                        )}
                      />
                    ),
                )}
              </g>
            )
          })}
        </svg>
      )}
      {questions.map((question) => {
        const { no, points } = question
        if (!points.length) return null
        const { left, top, inside } = questionNumberPosition(points, w, h)
        return (
          <button
            key={no}
            type="button"
            data-act="hw-no"
            data-no={no}
            title={`题 ${no}（按出现顺序编号，非卷面原题号）`}
            aria-pressed={no === selected}
            className={cx(styles.number, inside && styles.inside, styles[questionVerdict(question)])}
            style={{ left: `${left}%`, top: `${top}%` }}
            onClick={() => onSelect(no)}
          >
            {no}
          </button>
        )
      })}
      {corrected &&
        questions.flatMap((question) =>
          question.answers.map((answer, i) => {
            const at = answerMarkPosition(answer.points, w, h)
            if (!at || answerIsCorrect(question, i)) return null
            const disputed = answerDisputed(question, i)
            const place = `第 ${question.no} 题第 ${i + 1} 处：`
            return (
              <button
                key={`${question.no}:${i}`}
                type="button"
                data-act="hw-amark"
                data-no={question.no}
                data-i={i}
                data-correct="0"
                aria-label={`第 ${question.no} 题作答 ${i + 1}：错`}
                title={place + (disputed ? '接口判对，大模型复核认为错' : '错')}
                className={cx(styles.cross, disputed && styles.ringed)}
                style={{
                  left: `${at.left}%`,
                  top: `${at.top}%`,
                  transform: `translate(${at.flip ? -135 : 35}%, ${at.inside ? 15 : -80}%)`,
                }}
                onClick={() => onSelect(question.no)}
              >
                ✗
              </button>
            )
          }),
        )}
    </>
  )
}
