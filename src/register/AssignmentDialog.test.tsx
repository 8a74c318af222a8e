import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import type { Assignment, AssignmentPatch } from '../../common/records/assignment'
import type { Job } from '../../common/records/job'
import { removeAssignmentPhoto } from '../assignment/photos'
import { fakeBridge } from '../bridge'
import { takePhotos } from '../camera/takePhotos'
import { AssignmentDialog } from './AssignmentDialog'

vi.mock('../camera/takePhotos', () => ({ takePhotos: vi.fn() }))

afterEach(() => {
  cleanup()
  fakeBridge(null)
})

const homework = {
  id: 'a20260305-01',
  subject: '数学',
  type: 'paper',
  title: '练习',
  content: '旧内容',
  images: { before: ['1.jpg', '2.jpg'], after: [] },
} as unknown as Assignment

it('changes only what the pupil changed, and leaves what came in meanwhile', async () => {
  const stored = { ...homework, images: { before: ['1.jpg', '2.jpg', '3.jpg'], after: ['done.jpg'] } }
  const patch = vi.fn((_: string, change: AssignmentPatch) =>
    Promise.resolve({ ...stored, ...change } as Assignment),
  )
  fakeBridge({
    getAssignment: () => Promise.resolve(stored),
    patchAssignment: patch,
    listAssignments: () => Promise.resolve([]),
  })
  const onClose = vi.fn()
  const { rerender } = render(<AssignmentDialog initial={homework} onClose={onClose} />)
  fireEvent.change(screen.getByLabelText('标题'), { target: { value: ' 第三单元测试卷 ' } })
  // Asked for once more, out of its pill.
  rerender(<AssignmentDialog initial={stored} onClose={onClose} />)
  fireEvent.click(screen.getAllByTitle('移除这张')[0]!)
  const save = screen.getByText('保存')
  fireEvent.click(save)
  fireEvent.click(save)
  // What was typed from now on would be lost with the dialog.
  expect(screen.getByLabelText('标题').closest('[inert]')).not.toBeNull()
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(patch.mock.calls).toEqual([
    [
      homework.id,
      {
        title: '第三单元测试卷',
        images: { before: ['2.jpg', '3.jpg'], after: ['done.jpg'] },
        updatedAt: expect.any(Number) as number,
      },
    ],
  ])
})

it('brings no photo back that is being deleted while the dialog saves', async () => {
  let stored = { ...homework, images: { before: ['1.jpg', '2.jpg'], after: ['done.jpg'] } }
  fakeBridge({
    getAssignment: () => Promise.resolve(stored),
    patchAssignment: (_, change) => Promise.resolve((stored = { ...stored, ...change } as Assignment)),
    listAssignments: () => Promise.resolve([]),
  })
  const onClose = vi.fn()
  render(<AssignmentDialog initial={stored} onClose={onClose} />)
  fireEvent.click(screen.getAllByTitle('移除这张')[0]!)
  const deleting = removeAssignmentPhoto(stored, 'after', 0)
  fireEvent.click(screen.getByText('保存'))
  await deleting
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(stored.images).toEqual({ before: ['2.jpg'], after: [] })
})

it('takes one of two equal photos away, and corrects homework that has no subject', async () => {
  let stored: Assignment = {
    ...homework,
    subject: '',
    images: { before: ['1.jpg', '2.jpg', '1.jpg'], after: [] },
  }
  fakeBridge({
    getAssignment: () => Promise.resolve(stored),
    patchAssignment: (_, change) => Promise.resolve((stored = { ...stored, ...change } as Assignment)),
    listAssignments: () => Promise.resolve([]),
  })
  const onClose = vi.fn()
  render(<AssignmentDialog initial={stored} onClose={onClose} />)
  expect(screen.getByLabelText<HTMLSelectElement>('科目').selectedOptions[0]?.textContent).toBe('未填')
  fireEvent.click(screen.getAllByTitle('移除这张')[0]!)
  fireEvent.click(screen.getByText('保存'))
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(stored).toMatchObject({ subject: '', images: { before: ['2.jpg', '1.jpg'] } })
})

it('has pages read that were added here', async () => {
  const stored = {
    ...homework,
    createdAt: 1,
    transcripts: { names: ['1.jpg', '2.jpg'], texts: ['旧内容', ''] },
  }
  const analyse = vi.fn(() => Promise.resolve({ id: 'j', createdAt: Infinity } as Job))
  fakeBridge({
    getAssignment: () => Promise.resolve(stored),
    patchAssignment: (_, change) => Promise.resolve({ ...stored, ...change } as Assignment),
    listAssignments: () => Promise.resolve([]),
    listJobs: () => Promise.resolve([]),
    analyzeAssignment: analyse,
  })
  vi.mocked(takePhotos).mockResolvedValue(['3.jpg'])
  render(<AssignmentDialog initial={homework} onClose={() => {}} />)
  fireEvent.click(screen.getByText('拍照上传'))
  await screen.findByAltText('练习 作前照片 第 3 张')
  fireEvent.click(screen.getByText('保存'))
  await vi.waitFor(() => expect(analyse).toHaveBeenCalledWith(homework.id, 3, false, true))
})
