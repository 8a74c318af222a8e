import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { ModalDialog } from '../ui/chrome/ModalDialog'
import { useModalWindowMode } from '../ui/chrome/windowMode'
import { Button } from '../ui/controls/Button'
import { Empty } from '../ui/controls/Empty'
import { Note, Problem } from '../ui/controls/Note'
import { MAX_ASSIGNMENT_PHOTOS } from '../assignment/display'
import { GroupCard } from './GroupCard'
import { leaveWork } from './leaveWork'
import { PhotoGrid, PhotoTile } from './PhotoTile'
import { viewPhotos } from './photoTools'
import { Recognising } from './Recognising'
import { registeredOn } from './registeredOn'
import { Sorting } from './sorting'
import styles from './PhotoImportDialog.module.css'

type PhotoImportDialogProps = {
  photos: readonly string[]
  /** A type for all of them, or an empty text. */
  type: string
  onClose: () => void
}

/** Once all photos were seen, some may be shown together to tell which are of one homework. */
function progressText(seen: number, count: number): string {
  if (seen >= count) return '照片都看过了，正在核对哪几张是同一份作业…'
  return `正在识别照片的科目和标题…${seen > 0 ? `已看完 ${seen} 张，共 ${count} 张` : ''}`
}

/** Makes several assignments of a stack of photos. */
export function PhotoImportDialog({ photos: given, type, onClose }: PhotoImportDialogProps) {
  const [sorting] = useState(() => new Sorting(given, type))
  const { photos, groups, reading, seen, isParted, warning, unread, saving } = useStore(sorting.state)
  useEffect(() => void sorting.begin(), [sorting])
  const window = useModalWindowMode()
  const unnamed = groups.findIndex(({ subject }) => !subject.trim())
  const named = unnamed < 0
  const confirm = async () => {
    if (await sorting.confirm()) onClose()
  }
  return (
    <ModalDialog
      title="从照片建作业"
      width="l"
      window={window}
      more={registeredOn(sorting.day, photos.length)}
      onClose={() => void leaveWork(reading || groups.length > 0, onClose, saving)}
      saving={saving}
      bodyClass={styles.body}
      aside={
        !reading &&
        !named && (
          // The group may stand below those that the recognition has named.
          <Button
            look="plain"
            onClick={() => document.querySelector<HTMLElement>(`[data-act="subject-${unnamed}"]`)?.focus()}
          >
            每一组都要有科目，去选
          </Button>
        )
      }
      foot={
        <>
          <Button disabled={saving} onClick={onClose}>
            取消
          </Button>
          <Button
            look="main"
            data-act="import-confirm"
            busy={saving}
            disabled={reading || groups.length === 0 || !named}
            title={named ? '建卡片并开始分析' : '每一组都要有科目'}
            onClick={() => void confirm()}
          >
            {`建 ${groups.length} 份作业`}
          </Button>
        </>
      }
    >
      {reading && (
        <>
          <Recognising
            text={progressText(seen, photos.length)}
            skip={seen < photos.length ? undefined : '不等了，先这样'}
            onSkip={() => sorting.skipReading()}
          />
          <PhotoGrid>
            {photos.map((name, index) => (
              <PhotoTile
                key={`${index} ${name}`}
                name={name}
                act={`import-photo-${index}`}
                alt={`作业 第 ${index + 1} 张`}
                onView={() => viewPhotos(photos, index, '作业')}
              />
            ))}
          </PhotoGrid>
        </>
      )}
      {warning && (
        <div className={styles.row}>
          <Problem>{warning}</Problem>
          {unread && (
            <Button size="s" look="main" data-act="import-again" onClick={() => void sorting.readAgain()}>
              再识别一次
            </Button>
          )}
        </div>
      )}
      {isParted && groups.length > 0 && (
        <Note>{`一份作业最多放 ${MAX_ASSIGNMENT_PHOTOS} 张照片，多出来的放进了下一份，一张也没少。`}</Note>
      )}
      {groups.map((group, index) => (
        <GroupCard key={index} sorting={sorting} photos={photos} group={group} index={index} />
      ))}
      {!reading && groups.length === 0 && (
        <Empty title="这里没有要登记的作业了" text="关上这个窗口，再拍一次或选别的照片。" />
      )}
    </ModalDialog>
  )
}
