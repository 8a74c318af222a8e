/*
 * Pins down how names for exports are cleaned and put together, and which sentence each outcome of
 * a save ends in. The saving tests send `saveFile` through a faked bridge and its result on
 * through `saveNote`, so both are checked as one path.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { fakeBridge } from '../bridge'
import { assignmentExportBase, exportFileName, sanitizeFileName } from './fileNames'
import { saveFile, saveNote } from './saveFile'

afterEach(() => fakeBridge(null))

it.each([
  ['第三单元\r\n测试：卷（一）', '第三单元 测试卷（一）'],
  ['..\\../a:b*c?"<>|', 'abc'],
  ['＜ａ＊＞', '＜ａ＊'],
  [' . 作业 . ', '作业'],
  ['Con', 'Con_'],
  ['lpt10', 'lpt10'],
  ['？／|', ''],
  ['字'.repeat(70), '字'.repeat(60)],
])('makes %j the file name part %j', (text, name) => expect(sanitizeFileName(text)).toBe(name))

it('names an export by content and minute', () => {
  // Months count from 0: this is 5 January, 07:08, hence the stamp 202601050708.
  const time = new Date(2026, 0, 5, 7, 8)
  expect(exportFileName('数学 卷一', '.PDF', time)).toBe('数学 卷一-202601050708.pdf')
  // Forbidden characters alone leave no name, so the fallback steps in, as `bin` does for the
  // missing extension.
  expect(exportFileName('：？', '', time)).toBe('导出-202601050708.bin')
})

it.each([
  ['数学', '数学 期末复习卷', '数学期末复习卷'],
  ['数学', '期末复习卷', '数学期末复习卷'],
  ['', ' ', '思维导图'],
])('calls the exports of %s, %s: %s', (subject, title, base) =>
  expect(assignmentExportBase({ subject, title })).toBe(base),
)

it.each([
  [{ ok: true, path: 'D:\\a.svg' }, '已保存到 D:\\a.svg'],
  [{ ok: false, canceled: true }, '已取消保存'],
  [{ ok: false, message: '磁盘满了' }, '导出失败：磁盘满了'],
  [{ ok: false }, '导出失败：保存失败'],
] as const)('says what became of a saved file: %j', async (reply, text) => {
  const save = vi.fn(() => Promise.resolve(reply as never))
  fakeBridge({ saveFile: save })
  expect(saveNote(await saveFile('a.svg', new Uint8Array([1, 2]))).text).toBe(text)
  expect(save).toHaveBeenCalledWith({ name: 'a.svg', data: new Uint8Array([1, 2]) })
})

// Electron puts this prefix before a handler's error; the pupil should read only what follows it.
it('reports a broken way to the main process without its wrapping', async () => {
  fakeBridge({
    saveFile: () => Promise.reject(new Error("Error invoking remote method 'file:save': Error: 坏了")),
  })
  expect(saveNote(await saveFile('a.svg', new Uint8Array([1]))).text).toBe('导出失败：坏了')
})
