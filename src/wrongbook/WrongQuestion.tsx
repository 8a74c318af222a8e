import type { WrongItem } from '../../common/records/study'
import { PhotoStage } from '../photo/PhotoStage'
import { PrintedText } from '../rich/PrintedText'
import type { Shown } from './openWrongItem'
import styles from './WrongQuestion.module.css'

/** Which question a window is about, beside its title. */
export const WrongItemName = ({ question, subject }: WrongItem) => (
  <>
    <b>{question || '未标号'}</b>
    {subject && ` · ${subject}`}
  </>
)

type WrongQuestionProps = Omit<Shown, 'whole'> & {
  /** Begins the `data-act` names of the photos. */
  act: string
}

/** The question and what the pupil wrote, beside what a window says about them. */
export const WrongQuestion = ({ item, stem, photos, act }: WrongQuestionProps) => (
  <section aria-label="原题与作答" className={styles.question}>
    {stem && (
      <p className={styles.stem}>
        <PrintedText text={stem} />
      </p>
    )}
    {photos.length > 0 ? (
      <PhotoStage photos={photos} first={item.photos?.at(-1)} actPrefix={act} />
    ) : (
      <p className={styles.none}>这道错题没有留下作业照片</p>
    )}
  </section>
)
