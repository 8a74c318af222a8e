/*
 * Shows pictures in a plain stage, in a photo stage with cropping, and in floating windows. The
 * windows are driven by one list of photo indexes: a button adds its index, and closing a window
 * takes it out again. Windows are drawn after all sections, in the order they were opened.
 */
import { useState } from 'react'
import { PhotoStage } from '../photo/PhotoStage'
import { Button } from '../ui/controls/Button'
import { FloatingWindow } from '../ui/floating/FloatingWindow'
import { ImageStage } from '../viewer/ImageStage'
import { Line, Section } from './parts'
import { photos } from './photos'
import styles from './Gallery.module.css'

export function Pictures() {
  // Holds no index twice, because a button is disabled while its photo is open. That matters as
  // the index is also the React key of the window.
  const [open, setOpen] = useState<readonly number[]>([])
  // Works from the latest list, so several closes in a row do not undo each other: [0, 2, 1]
  // without 2 becomes [0, 1]. The window and the image stage inside it both call this.
  const close = (photo: number) => setOpen((now) => now.filter((one) => one !== photo))
  return (
    <>
      <Section title="图片台">
        <div className={styles.stage}>
          <ImageStage {...photos[0]!} onClose={() => {}} />
        </div>
      </Section>
      <Section title="作答照片：翻页，打开「圈题详细解答」后在图上画框">
        <div className={styles.stage}>
          <PhotoStage photos={photos} cropSolve={{ onSolve: () => {} }} />
        </div>
      </Section>
      <Section title="浮动窗口：拖动标题、拖右下角、最大化、最小化，Esc 关闭最上面那一个">
        <Line>
          {photos.map((photo, index) => (
            <Button
              key={photo.alt}
              data-act={`open-window-${index}`}
              disabled={open.includes(index)}
              onClick={() => setOpen([...open, index])}
            >
              打开{photo.alt}
            </Button>
          ))}
        </Line>
      </Section>
      <Section title="打不开的图片">
        <div className={styles.stage}>
          <ImageStage src="data:image/png;base64,AAAA" onClose={() => {}} />
        </div>
      </Section>
      {open.map((index) => (
        <FloatingWindow
          key={index}
          title={`${photos[index]!.alt}：数学-期末复习卷（三）一元二次方程与二次函数综合练习`}
          index={index}
          onClose={() => close(index)}
        >
          <ImageStage {...photos[index]!} onClose={() => close(index)} />
        </FloatingWindow>
      ))}
    </>
  )
}
