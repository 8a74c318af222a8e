/*
 * Shows a fixed notice that the camera picture isn't connected to this window yet.
 */
import { Empty } from '../ui/controls/Empty'
import styles from './PlainPage.module.css'

export const CameraWindowPage = () => (
  <main className={styles.page}>
    <Empty art={null} title="摄像头小窗" text="摄像头画面还没有接到这个窗口。" />
  </main>
)
