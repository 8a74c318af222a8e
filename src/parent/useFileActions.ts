/*
 * Gives the rows of a file list their preview, download and print buttons, with one message that
 * all three share. Reports and refusals replace that message, and a thrown error reaches it
 * through `tried`, which turns async work into plain click handlers. Printing also keeps the key
 * of its row, which holds off a second print until the first has ended.
 */
import { useState } from 'react'
import { bridge, canUse, plainMessage } from '../bridge'
import { openOverlay } from '../window/overlays'
import { FileLightbox } from './FileLightbox'
import type { FileActions } from './FileRow'
import { rowKey, type ParentFileRow } from './files'
import { printFile } from './printFile'

type Message = { tone: 'neutral' | 'right' | 'wrong'; text: string }

/** What the buttons of a file do. The last thing that is to be said stays until there is another. */
export function useFileActions() {
  const [message, setMessage] = useState<Message>()
  const [printing, setPrinting] = useState('')
  const fail = (text: string) => setMessage({ tone: 'wrong', text })

  const openOutside = async ({ kind, id }: ParentFileRow) => {
    const reply = await bridge.parentOpenFile(kind, id)
    if (!reply.ok) fail(reply.error || '打开失败')
  }
  const download = async ({ kind, id }: ParentFileRow) => {
    if (!canUse('parentSaveAs')) return fail('下载要在客户端里用（浏览器预览页没有这条通道）')
    const reply = await bridge.parentSaveAs(kind, id)
    // A canceled save passes both branches, so the message from before stays.
    if (reply.ok) setMessage({ tone: 'right', text: `已保存到 ${reply.path}` })
    else if (!reply.canceled) fail(reply.error || '保存没成功')
  }
  const print = async (row: ParentFileRow) => {
    if (printing) return fail('上一份还在准备打印，等它弹出打印框再点')
    setPrinting(rowKey(row))
    setMessage({ tone: 'neutral', text: `正在准备打印「${row.fileName}」…` })
    try {
      await printFile(row, ({ number, count }) => {
        // Page 2 of 3 adds "：第 2 页，共 3 页"; a single page adds nothing.
        const page = count > 1 ? `：第 ${number} 页，共 ${count} 页` : ''
        setMessage({ tone: 'neutral', text: `正在准备打印「${row.fileName}」${page}…` })
      })
      // Skipped when printing throws: `finally` still frees the button, then `tried` replaces the
      // progress text with the error.
      setMessage(undefined)
    } finally {
      setPrinting('')
    }
  }
  const tried = (act: (row: ParentFileRow) => Promise<void>) => (row: ParentFileRow) =>
    void act(row).catch((error: unknown) => fail(plainMessage(error)))

  const actions: FileActions = {
    preview: (row) =>
      row.look === 'other' ? tried(openOutside)(row) : void openOverlay(FileLightbox, { row }, 'parent-file'),
    download: tried(download),
    print: tried(print),
  }
  return { actions, printing, message, setMessage }
}
