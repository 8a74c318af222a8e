import { useLayoutEffect, useRef, type FocusEvent, type ReactNode } from 'react'
import { HereContext } from '../ui/layers/here'
import styles from './App.module.css'

/**
 * A look into another room costs the pupil nothing here: no half-answered exercise, no place in a text, no question on
 * its way. What has to end while he is away asks `useHere`.
 */
export function KeptRoom({ here, children }: { here: boolean; children: ReactNode }) {
  const room = useRef<HTMLDivElement>(null)
  const focused = useRef<HTMLElement>(null)
  useLayoutEffect(() => {
    if (!here) {
      for (const clip of room.current!.querySelectorAll<HTMLMediaElement>('audio, video')) clip.pause()
      return
    }
    // He goes on where he was, unless something that opened with the room has taken the focus.
    const { activeElement } = document
    if (!activeElement || activeElement === document.body || activeElement.closest('nav'))
      focused.current?.focus({ preventScroll: true })
  }, [here])
  const note = ({ target }: FocusEvent<HTMLElement>) => {
    focused.current = target
  }
  return (
    <HereContext value={here}>
      <div ref={room} hidden={!here} className={styles.kept} onFocus={note}>
        {children}
      </div>
    </HereContext>
  )
}
