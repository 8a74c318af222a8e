import { Busy } from '../ui/controls/Spinner'
import { Button } from '../ui/controls/Button'
import styles from './Recognising.module.css'

/** The wait for the recognition, which the pupil needn't sit out: what it finds can be filled in by hand. */
export const Recognising = ({
  text,
  skip = '不等了，自己填',
  onSkip,
}: {
  text: string
  skip?: string
  onSkip: () => void
}) => (
  <div className={styles.row}>
    <Busy>{text}</Busy>
    <Button look="plain" size="s" onClick={onSkip}>
      {skip}
    </Button>
  </div>
)
