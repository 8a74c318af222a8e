import type { ComponentProps } from 'react'
import { Button } from './Button'
import { single } from './single'
import { useTimed } from './useTimed'

type ConfirmButtonProps = Omit<ComponentProps<typeof Button>, 'onClick'> & {
  /** What it reads while the next press does it. */
  ask: string
  askTitle?: string
  onConfirm: () => void
  /** How long it waits for that press, in milliseconds. */
  waits?: number
}

/** For what is lost but hardly worth a dialog: the first press asks, the second does it. */
export function ConfirmButton(props: ConfirmButtonProps) {
  const { ask, askTitle, onConfirm, waits = 3000, title, look = 'quiet', children, ...rest } = props
  const [armed, setArmed] = useTimed<true>(waits)
  return (
    <Button
      {...rest}
      look={armed ? 'danger' : look}
      title={armed ? (askTitle ?? title) : title}
      data-armed={armed ? '1' : '0'}
      // The second half of a double click answers nothing that anybody has read.
      onClick={single(() => {
        setArmed(armed ? null : true)
        if (armed) onConfirm()
      })}
    >
      <span aria-live="polite">{armed ? ask : children}</span>
    </Button>
  )
}
