import { takePhotos } from '../../camera/takePhotos'
import { Picture } from '../../images/Picture'
import { ModelText } from '../../rich/ModelText'
import { Badge } from '../../ui/controls/Badge'
import { Button } from '../../ui/controls/Button'
import { single } from '../../ui/controls/single'
import { TextArea } from '../../ui/controls/TextArea'
import { ThumbDeleteButton } from '../../ui/controls/ThumbDeleteButton'
import { takeLostFocus } from '../../ui/layers/useFocusInside'
import { PART_LABELS, VERDICT_WORDS, type WrittenQuestion } from './questions'
import { ANSWER_PHOTO_MAX, isBlank, WRITTEN_CHECK_TEXTS, type WrittenAnswer } from './WrittenCheck'
import styles from './MasteryCheckDialog.module.css'

type WrittenQuestionCardProps = {
  question: WrittenQuestion
  answer: WrittenAnswer
  onChange: (change: Partial<WrittenAnswer>) => void
  onSubmit: () => void
  onAgain: () => void
}

/** One written question with its answer, and the teacher's remark once it is judged. */
export function WrittenQuestionCard(props: WrittenQuestionCardProps) {
  const { question, answer, onChange, onSubmit, onAgain } = props
  const { no, part, point, q } = question
  const { text, photos, judging, result } = answer
  const blank = isBlank(answer)
  const closed = judging || !!result
  const full = photos.length >= ANSWER_PHOTO_MAX
  const photograph = async () => {
    const taken = await takePhotos({
      mode: 'data',
      ratio: 'free',
      title: '拍一张作答照片',
      max: ANSWER_PHOTO_MAX - photos.length,
      actPrefix: 'mc-cap',
    })
    if (taken.length) onChange({ photos: [...photos, ...taken].slice(0, ANSWER_PHOTO_MAX) })
  }
  return (
    <article data-act="mc-wq" className={styles.card}>
      <header className={styles.cardHead}>
        <b>第 {no} 题</b>
        <Badge tone={part === 'similar' ? 'star' : 'accent'}>{PART_LABELS[part]}</Badge>
        <span className={styles.point}>
          <ModelText text={point} />
        </span>
      </header>
      <p className={styles.asked}>
        <ModelText text={q} />
      </p>
      <TextArea
        ref={closed ? undefined : takeLostFocus}
        data-act={`mc-wq-input-${no}`}
        aria-label={`第 ${no} 题的答案`}
        rows={3}
        placeholder="把答案写在这里；式子复杂的题可以只拍照上传"
        readOnly={closed}
        value={text}
        onValue={(text) => onChange({ text })}
      />
      {photos.length > 0 && (
        <div className={styles.photos}>
          {photos.map((photo, at) => (
            <span key={`${at} ${photo.slice(-32)}`} className={styles.photo}>
              <Picture name={photo} alt={`第 ${no} 题作答第 ${at + 1} 张`} />
              {!closed && (
                <ThumbDeleteButton
                  act={`mc-wq-img-rm-${no}`}
                  title="去掉这张"
                  onAsk={() => onChange({ photos: photos.toSpliced(at, 1) })}
                />
              )}
            </span>
          ))}
        </div>
      )}
      {result ? (
        <div data-act="mc-wq-result" data-verdict={result.verdict} className={styles.judged}>
          <p>
            {!result.isOpen && <b className={styles[result.verdict]}>{VERDICT_WORDS[result.verdict]}</b>}
            <ModelText text={result.explain || '（老师没写批语）'} />
          </p>
          <Button
            ref={result.verdict === 'unjudged' ? takeLostFocus : undefined}
            size="s"
            data-act={`mc-wq-redo-${no}`}
            onClick={single(onAgain)}
          >
            {WRITTEN_CHECK_TEXTS.resubmit}
          </Button>
        </div>
      ) : (
        <footer className={styles.hand}>
          <Button
            data-act={`mc-wq-capture-${no}`}
            disabled={closed || full}
            title={full ? `一道题最多 ${ANSWER_PHOTO_MAX} 张作答照片` : '打开摄像头，拍一张手写作答的照片'}
            onClick={single(() => void photograph())}
          >
            📷 拍照上传
          </Button>
          <Button
            look="main"
            data-act={`mc-wq-submit-${no}`}
            disabled={blank}
            busy={judging}
            title={blank ? '先写两句或拍张照片，空着没法判' : '提交这一题，老师马上批'}
            onClick={single(onSubmit)}
          >
            {judging ? WRITTEN_CHECK_TEXTS.submitting : WRITTEN_CHECK_TEXTS.submit}
          </Button>
        </footer>
      )}
    </article>
  )
}
