/*
 * Shows the pages of a file in a dialog, adding each one as soon as it is opened. The hook reads
 * the pages one after another and owns them until the dialog closes or the row changes, when it
 * releases them. A problem, from reading or from an image that won't load, takes the place of the
 * waiting line.
 */
import { useEffect, useState } from 'react'
import { plainMessage } from '../bridge'
import { ModalDialog } from '../ui/chrome/ModalDialog'
import { Problem } from '../ui/controls/Note'
import { Busy } from '../ui/controls/Spinner'
import type { ParentFileRow } from './files'
import styles from './FileLightbox.module.css'
import { pagesOf, release, type PagePicture } from './pages'

/** One file in large, page below page. */
export function FileLightbox({ row, onClose }: { row: ParentFileRow; onClose: () => void }) {
  const { pages, problem, setProblem } = usePages(row)
  // The newest page tells how far the reading is: with page 2 of 5 there, the waiting line names
  // page 3, and after page 5 it goes away.
  const last = pages.at(-1)
  return (
    <ModalDialog
      title={row.fileName}
      width="l"
      onClose={onClose}
      mask={{ 'data-act': 'fs-lightbox' }}
      closeButton={{ 'data-act': 'fs-lightbox-close' }}
      className={styles.dialog}
      bodyClass={styles.body}
    >
      {pages.map(({ url, number }) => (
        <img
          key={number}
          src={url}
          alt={`${row.fileName}，第 ${number} 页`}
          hidden={!!problem && row.look === 'image'}
          className={styles.page}
          onError={() => setProblem('这张图片打不开。过一会儿再点开试试；还是不行，可以请家长重新发一次')}
        />
      ))}
      {problem ? (
        <Problem>{problem}</Problem>
      ) : (
        (!last || last.number < last.count) && (
          <Busy className={styles.wait}>
            {last ? `正在打开第 ${last.number + 1} 页，共 ${last.count} 页…` : '正在打开…'}
          </Busy>
        )
      )}
    </ModalDialog>
  )
}

function usePages(row: ParentFileRow) {
  const [pages, setPages] = useState<PagePicture[]>([])
  const [problem, setProblem] = useState('')
  useEffect(() => {
    let closed = false
    const opened: PagePicture[] = []
    const open = async () => {
      for await (const page of pagesOf(row)) {
        opened.push(page)
        // The cleanup has already released the earlier pages, so one that arrives after closing is
        // released here; returning also ends the loop over the remaining pages.
        if (closed) return release([page])
        // A new array is needed, since React skips the render when it is given the same one again.
        setPages([...opened])
      }
    }
    open().catch((error: unknown) => setProblem(plainMessage(error)))
    return () => {
      closed = true
      release(opened)
    }
  }, [row])
  return { pages, problem, setProblem }
}
