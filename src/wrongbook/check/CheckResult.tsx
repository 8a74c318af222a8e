import { ModelText } from '../../rich/ModelText'
import { Button } from '../../ui/controls/Button'
import { cx } from '../../ui/controls/cx'
import { takeLostFocus } from '../../ui/layers/useFocusInside'
import styles from './MasteryCheckDialog.module.css'

type CheckResultProps = {
  passed: boolean
  text: string
  /** The teacher is still saying so; the button comes when he has ended. */
  speaking?: boolean
  onPass: () => void
  onClose: () => void
}

/** How a check ended, and the one button that follows from it. */
export const CheckResult = ({ passed, text, speaking, onPass, onClose }: CheckResultProps) => (
  <section
    data-act="mc-result"
    data-passed={passed ? '1' : '0'}
    className={cx(styles.result, passed && styles.passed)}
  >
    <b className={styles.badge}>{passed ? '✓ 过关' : '✗ 还没过关'}</b>
    <p>
      <ModelText text={text} />
    </p>
    {speaking ? null : passed ? (
      <Button ref={takeLostFocus} look="main" size="l" data-act="mc-pass-ok" onClick={onPass}>
        好的，我了解了
      </Button>
    ) : (
      <Button ref={takeLostFocus} size="l" data-act="mc-close" onClick={onClose}>
        再准备一下
      </Button>
    )}
  </section>
)
