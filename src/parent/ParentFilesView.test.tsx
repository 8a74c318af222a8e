/*
 * Renders the whole room against a fake bridge and checks paging, the day query, the buttons of a
 * row, messages and failures. Each test changes the shared status before opening the view, because
 * the status is read when the view mounts. The stores are shared by the tests too, so they are
 * reset after each one. The last cases test without rendering how a file's kind is told.
 */
import { act, cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import type { InboxItem, ParentStatus, SentItem } from '../../common/records/parent'
import { fakeBridge } from '../bridge'
import { useNavigation } from '../window/navigation'
import { useOverlays } from '../window/overlays'
import { fileRows } from './files'
import { useParentLink } from './link'
import { ParentFilesView } from './ParentFilesView'

/**
 * Without a zone this is local time, so the day holds wherever the tests run. The hour needs two
 * digits to form a valid date string.
 */
const at = (day: string, hour = 12) => new Date(`${day}T${hour}:00`).getTime()
/**
 * The id is added in milliseconds, so a higher id is a newer file.
 */
const received = (id: number, more: Partial<InboxItem> = {}): InboxItem => {
  const fileName = more.fileName ?? `练习 ${id}.pdf`
  return {
    id,
    fileName,
    note: '',
    mime: '',
    createdAt: at('2026-03-01') + id,
    path: `C:\\in\\${id}-${fileName}`,
    ...more,
  }
}
const sent = (id: number, more: Partial<SentItem> = {}): SentItem => ({
  id,
  fileName: `${id}.jpg`,
  note: '',
  mime: 'image/jpeg',
  createdAt: at('2026-03-01') + id,
  srcPath: '',
  thumbUrl: `appimg://${id}.jpg`,
  ...more,
})

/**
 * The fake bridge reads this variable when it is called, so a test may change the object or
 * replace it as a whole before opening.
 */
let status: ParentStatus
const opened = vi.fn()
beforeEach(() => {
  status = {
    linked: true,
    pairedAt: 0,
    machineCode: '',
    studentName: '',
    parents: [],
    inbox: [],
    sent: [],
    lastPullAt: 0,
  }
  useNavigation.setState({ module: 'files' })
  fakeBridge({
    parentStatus: async () => status,
    // Notes the call, then refuses, so one fake serves for both the arguments and the error shown.
    parentOpenFile: async (kind, id) => (opened(kind, id), { ok: false, error: '这个文件是程序' }),
    parentSaveAs: async () => ({ ok: false, canceled: true }),
  })
})
afterEach(() => {
  cleanup()
  fakeBridge(null)
  useOverlays.setState({ list: [] })
  useParentLink.setState({ status: undefined, problem: '' })
})

const all = (name: string) => [...document.querySelectorAll<HTMLButtonElement>(`[data-act="${name}"]`)]
const one = (name: string) => all(name)[0]!
const open = () => act(async () => void render(<ParentFilesView />))
const press = (element: HTMLElement) => act(async () => void fireEvent.click(element))

it('pages the files, and starts anew with those of a day', async () => {
  status.inbox = Array.from({ length: 23 }, (_, i) =>
    received(i + 1, i < 2 ? { createdAt: at('2026-02-28', 20) } : {}),
  )
  await open()
  expect(all('fs-row').map((row) => row.textContent?.slice(3, 9))).toContain('练习 23.')
  await press(one('fs-pager-inbox-next'))
  await press(one('fs-pager-inbox-next'))
  expect([all('fs-row').length, one('fs-pager-inbox-page').textContent]).toEqual([
    3,
    '第 3 / 3 页 · 共 23 条',
  ])

  await press(one('fs-query-go'))
  expect(one('fs-msg').textContent).toBe('先选一个日期，再点「查询」')
  fireEvent.change(one('fs-date'), { target: { value: '2026-02-28' } })
  await press(one('fs-query-go'))
  expect([all('fs-row').length, all('fs-pager-inbox-page').length]).toEqual([2, 0])
  expect(one('fs-query-cur').textContent).toBe('只看 2026-02-28')
  await press(one('fs-query-all'))
  expect(one('fs-pager-inbox-page').textContent).toBe('第 1 / 3 页 · 共 23 条')
})

it('offers nothing on a sent photo that has gone, also while nobody is bound', async () => {
  status = { ...status, linked: false, sent: [sent(1, { thumbUrl: '' })] }
  await open()
  expect(one('fs-unlinked').textContent).toMatch(/^还没有绑定家长小程序：/)
  const buttons = ['fs-preview', 'fs-download', 'fs-print'].map(one)
  expect(buttons.map(({ disabled, title }) => [disabled, title])).toEqual([
    [true, '源文件已被清理，预览不了'],
    [true, '源文件已被清理，下载不了'],
    [true, '源文件已被清理，打印不了'],
  ])
})

it('shows a sent photo that lies elsewhere on the disk', async () => {
  status.sent = [sent(1, { thumbUrl: '', there: true })]
  await open()
  await press(one('fs-preview'))
  expect(one('fs-preview').disabled).toBe(false)
  expect(useOverlays.getState().list).toHaveLength(1)
})

it('leaves other kinds of files to the system, which may refuse; a cancelled download is no news', async () => {
  status.inbox = [received(7, { fileName: '练习.exe' })]
  await open()
  expect(one('fs-print').disabled).toBe(true)
  await press(one('fs-download'))
  expect(all('fs-msg')).toEqual([])
  await press(one('fs-preview'))
  expect(opened).toHaveBeenCalledWith('inbox', 7)
  expect(one('fs-msg').textContent).toBe('这个文件是程序')
})

it('asks once where to save, however often the button is pressed', async () => {
  const asked = vi.fn(async () => ({ ok: false, canceled: true }) as const)
  fakeBridge({ parentStatus: async () => status, parentSaveAs: asked })
  status.inbox = [received(7)]
  await open()
  for (const detail of [1, 2]) await act(async () => void fireEvent.click(one('fs-download'), { detail }))
  expect(asked).toHaveBeenCalledTimes(1)
})

it('says that the files could not be read, not that there are none', async () => {
  fakeBridge({ parentStatus: () => Promise.reject(new Error('磁盘读不了')) })
  await open()
  expect(document.body.textContent).toContain('磁盘读不了')
  expect(all('fs-empty-inbox')).toEqual([])
})

it('Escape leaves the room', async () => {
  await open()
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(useNavigation.getState().module).toBe('home')
})

test.each([
  ['练习.PDF', '', 'pdf'],
  ['练习.html', 'application/pdf', 'other'],
  ['练习 3.1', 'application/pdf', 'pdf'],
  ['照片', 'image/jpeg', 'image'],
  ['IMG_1.HEIC', 'image/heic', 'other'],
  ['心.svg', 'image/svg+xml', 'other'],
  ['表格.xlsx', '', 'other'],
])('%s of the type "%s" is shown as %s', (fileName, mime, look) => {
  const [row] = fileRows({ inbox: [received(3, { fileName, mime })], sent: [] }, 'inbox')
  expect(row?.look).toBe(look)
})
