import type { ComponentProps, ReactNode } from 'react'
import { smallUrl, useImageUrl } from '../images/references'
import { Button } from '../ui/controls/Button'
import { cx } from '../ui/controls/cx'
import { single } from '../ui/controls/single'
import type { DataAttributes } from '../ui/controls/types'
import styles from './PhotoTile.module.css'

type PhotoTileProps = {
  name: string
  /** Its `data-act` name. */
  act: string
  alt: string
  onView: () => void
  /** The buttons under it. */
  children?: ReactNode
  /** A single button, which then lies on the picture. */
  corner?: ReactNode
}

/** A photo that is being sorted: pressing it shows it large. */
export function PhotoTile({ name, act, alt, onView, children, corner }: PhotoTileProps) {
  const src = smallUrl(useImageUrl(name))
  return (
    <li className={styles.tile}>
      <button type="button" data-act={act} title="点击看大图" onClick={onView} className={styles.picture}>
        <img src={src} alt={alt} draggable={false} />
      </button>
      {corner && <div className={styles.corner}>{corner}</div>}
      {children && <div className={styles.tools}>{children}</div>}
    </li>
  )
}

type EditableProps = PhotoTileProps & {
  editAct: string
  deleteAct: string
  onEdit: () => void
  onDelete: () => void
}

export const EditablePhoto = ({ editAct, deleteAct, onEdit, onDelete, ...rest }: EditableProps) => (
  <PhotoTile {...rest}>
    <Button
      look="plain"
      size="s"
      data-act={editAct}
      title="编辑这张（裁剪 / 遮盖 / 涂刷），保存后替换原图"
      onClick={onEdit}
    >
      编辑
    </Button>
    <Button look="plain" size="s" data-act={deleteAct} title="删掉这张" onClick={single(onDelete)}>
      删除
    </Button>
  </PhotoTile>
)

type PhotoGridProps = ComponentProps<'ul'> & DataAttributes & { small?: boolean }

export const PhotoGrid = ({ small, ...rest }: PhotoGridProps) => (
  <ul {...rest} className={cx(styles.grid, small && styles.small)} />
)
