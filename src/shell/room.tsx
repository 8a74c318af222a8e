import type { ComponentType } from 'react'
import { late } from '../ui/late'
import { Busy } from '../ui/controls/Spinner'
import styles from './App.module.css'

/** A room whose code comes when the window has time for it, or when the pupil is faster. */
export function room(load: () => Promise<ComponentType>): ComponentType {
  const View = late(load)
  View.soon()
  return function Room() {
    return <View meanwhile={<Busy className={styles.soon}>正在打开…</Busy>} />
  }
}
