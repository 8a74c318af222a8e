import { Component, type ErrorInfo, type ReactNode } from 'react'
import { Button } from '../controls/Button'
import { describeError, logPageError } from './sink'
import styles from './ErrorBoundary.module.css'

const RELOAD = '重新加载'

type Props = {
  /** Names the guarded area in the log. */
  where?: string
  /** For a single block of a screen: a short note in place of the whole panel. */
  fallback?: (error: unknown, reset: () => void) => ReactNode
  children: ReactNode
}

export class ErrorBoundary extends Component<Props, { caught: { error: unknown } | null }> {
  override state = { caught: null as { error: unknown } | null }

  // Anything can be thrown, null as well, so the error lies in a box of its own.
  static getDerivedStateFromError = (error: unknown) => ({ caught: { error } })

  override componentDidCatch(error: unknown, info: ErrorInfo) {
    logPageError(this.props.where ?? 'ui', error, info.componentStack ?? '')
  }

  reset = () => this.setState({ caught: null })

  override render() {
    const { caught } = this.state
    if (!caught) return this.props.children
    if (this.props.fallback) return this.props.fallback(caught.error, this.reset)
    return <ErrorPanel error={caught.error} onRetry={this.reset} />
  }
}

function ErrorPanel({ error, onRetry }: { error: unknown; onRetry: () => void }) {
  const { message, stack } = describeError(error)
  return (
    <section role="alert" data-act="err-boundary" className={styles.panel}>
      <h1 className={styles.title}>这个页面出错了</h1>
      <p data-act="err-msg" className={styles.message}>
        {message}
      </p>
      <p className={styles.hint}>
        已经记进日志了。可以先点「{RELOAD}」恢复；如果一点就复发，把下面这段发给开发者。
      </p>
      <pre data-act="err-stack" tabIndex={0} className={styles.stack}>
        {stack.slice(0, 4000)}
      </pre>
      <div className={styles.buttons}>
        <Button data-act="err-retry" onClick={onRetry}>
          重试这一段
        </Button>
        <Button data-act="err-reload" look="main" onClick={() => location.reload()}>
          {RELOAD}
        </Button>
      </div>
    </section>
  )
}
