/*
 * Runs uploads, the gate before "done", the recorder and the sending to parents against a fake
 * bridge, and reads the outcome from the stored homework, the open overlays and the submit notes.
 * A test that needs a bridge installs its own; it is taken away afterwards, together with stubbed
 * globals. Notes, passed gates and arrived photos live in modules and outlast a test, and the
 * homework is 'a1' throughout, so one test can see what an earlier one left behind.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { OkReply } from '../../common/records/parent'
import type { Assignment } from '../../common/records/assignment'
import { useOverlays } from '../window/overlays'
import { setTypeFeatures } from '../assignment/features'
import { makeAssignment } from '../assignment/records'
import { fakeBridge } from '../bridge'
import { fakePixels } from '../images/fakePixels'
import { formatFileSize, handInFile, removeFile, uploadKindOf } from './attachments'
import { clipExtension, ClipRecorder, recordingFileName } from './ClipRecorder'
import { handIn } from './handIn'
import { noted, useSubmitNotes } from './notes'
import { sendToParents } from './sendToParents'
import { allowedUploads } from './UploadButtons'

afterEach(() => {
  fakeBridge(null)
  vi.unstubAllGlobals()
})

const homework = (known: Partial<Assignment> = {}) => ({
  ...makeAssignment('2026-03-10', { id: 'a1' }),
  ...known,
})

/** A store of one assignment that takes its time, so that writes could overtake each other. */
function store(first = homework()) {
  // `refuse` can be switched in the middle of a test; from then on patches answer null and leave
  // `now` as it was.
  const state = { now: first, refuse: false }
  const slowly = () => new Promise((resolve) => setTimeout(resolve, 2))
  fakeBridge({
    storeUpload: ({ name, data }) => Promise.resolve({ ok: true, name: `digest.${name}`, size: data.length }),
    getAssignment: async () => {
      // Taken before the wait, so the answer may be stale when it arrives. Whoever builds a patch
      // from such a reading without queueing loses what was written in between.
      const { now } = state
      await slowly()
      return now
    },
    patchAssignment: async (_, patch) => {
      await slowly()
      if (state.refuse) return null
      // Merges top-level fields only: a patch with `submitFiles` replaces the whole list, which is
      // how overlapping writes would drop a file.
      return (state.now = { ...state.now, ...patch } as Assignment)
    },
    listAssignments: () => Promise.resolve([state.now]),
    listWrongItems: () => Promise.resolve([]),
  })
  return state
}
const doc = (label: string) => ({ label, kind: 'doc' as const, data: new Blob(['abc']) })

test('files handed in at the same time all stay, and only what was stored counts as handed in', async () => {
  const state = store()
  // All three start before the first reading has been answered. Only the first result is kept, to
  // be removed again, so 2.pdf and 3.pdf have to remain in the order of the calls.
  const [one] = await Promise.all(
    ['1.pdf', '2.pdf', '3.pdf'].map((name) => handInFile('a1', doc(name), '上传没成功')),
  )
  await removeFile('a1', one!)
  expect(state.now.submitFiles?.map(({ label, size }) => [label, size])).toEqual([
    ['2.pdf', 3],
    ['3.pdf', 3],
  ])
  state.refuse = true
  // The refused patch makes `handInFile` reject, so the `then` with the success text is skipped
  // and `noted` writes the error as the note.
  await noted('a1', '正在上传…', () => handInFile('a1', doc('4.pdf'), '上传没成功').then(() => '已上传'))
  expect(useSubmitNotes.getState().a1).toEqual({ tone: 'wrong', text: '没有记到作业里，请再试一次' })
  fakeBridge({ storeUpload: () => Promise.resolve({ ok: false, message: '文件超过 200 MB' }) })
  // Anchored at both ends: the message of the store comes out whole, with nothing of the text
  // passed as third argument around it.
  await expect(handInFile('a1', doc('5.pdf'), '上传没成功')).rejects.toThrow(/^文件超过 200 MB$/)
})

test("whoever passed the quiz needn't pass it again when only the saving failed", async () => {
  const state = store(homework({ type: 'copy' }))
  const dialogs = () => useOverlays.getState().list
  state.refuse = true
  await handIn(state.now, {})
  // Nothing is rendered here; the callback is taken from the props of the overlay's element and
  // called as the dialog would call it.
  const { onPass } = dialogs()[0]!.element.props as { onPass: (gate: string) => void }
  onPass('quiz')
  // `onPass` doesn't hand back the promise of the saving, so the test has to outwait the slow
  // reading and the slow patch, 2 ms each.
  await new Promise((resolve) => setTimeout(resolve, 30))
  expect([dialogs().length, state.now.studyStatus]).toEqual([0, 'todo'])
  state.refuse = false
  // The gate was remembered under 'a1' before the failed saving, so this goes straight to storing,
  // and awaiting it is enough. `quizAt` below can only come from that remembered gate.
  await handIn(state.now, {})
  expect(dialogs()).toHaveLength(0)
  expect(state.now).toMatchObject({
    studyStatus: 'submitted',
    expression: { quizAt: expect.any(Number) as number },
  })
})

test('kinds, sizes and names of files', () => {
  // The ending counts in either case, and only after a dot: a bare 'mp3' is a document.
  expect(['a.MP3', 'b.webm', 'c.mov', 'd.tar.gz', 'mp3'].map(uploadKindOf)).toEqual([
    'audio',
    'audio',
    'video',
    'doc',
    'doc',
  ])
  // Kilobytes are rounded to whole numbers (1536 / 1024 = 1.5 becomes 2), megabytes keep one
  // decimal and gigabytes two.
  expect([1023, 1536, 5 * 1024 ** 2, 3 * 1024 ** 3].map(formatFileSize)).toEqual([
    '1023 B',
    '2 KB',
    '5.0 MB',
    '3.00 GB',
  ])
  expect(['audio/webm;codecs=opus', 'video/x-matroska;codecs=avc1', ''].map(clipExtension)).toEqual([
    'webm',
    'matroska',
    'webm',
  ])
  // Months count from 0 in `Date`, so 2 is March; single digits are padded.
  expect(recordingFileName('录音', 'webm', new Date(2026, 2, 5, 7, 8, 9))).toBe('录音-20260305-070809.webm')
})

test.each([
  ['paper', ['capture'], ['capture', 'doc']],
  ['recite', ['audio', 'video'], ['doc']],
  ['paper_2', ['capture', 'audio', 'video', 'doc'], ['capture', 'doc']],
  // Whoever wants it checked needs photos of it.
  ['essay', ['capture'], ['capture', 'doc']],
])('%s is handed in by %j; with files alone allowed, by %j', (type, kinds, files) => {
  expect(allowedUploads({}, type)).toEqual(kinds)
  // 'fax' is no known kind and has to be dropped; the cast gets it past the type check. Paper and
  // essay keep 'capture' although the setting names only 'doc'.
  expect(allowedUploads({ [type]: { uploads: ['doc', 'fax'] } } as never, type)).toEqual(files)
})

test('a recitation that the family wants checked is handed in by photos, too', () => {
  const features = setTypeFeatures({}, 'recite', { tabs: ['content', 'submit', 'lesson'] })
  expect(allowedUploads(features, 'recite')).toEqual(['capture', 'audio', 'video'])
})

test('large photos go to the parents as smaller copies, and one that fails holds up no other', async () => {
  fakePixels()
  const sent: string[] = []
  const underway: (readonly string[])[] = []
  // One reply is used up per file sent, in order, so the second one, the failure, meets big.jpg.
  const replies: OkReply[] = [{ ok: true }, { ok: false, error: '太大了' }, { ok: true }]
  const sending = homework({ title: '口算', images: { before: [], after: ['1.jpg', 'big.jpg', '3.jpg'] } })
  fakeBridge({
    getAssignment: () => Promise.resolve(sending),
    parentStatus: () => Promise.resolve({ linked: true, lastPullAt: 0, parents: [] } as never),
    // 4 × 1024² is 4,194,304 characters, above the limit of about 3,355,443 for parents; the other
    // two photos have ten and go as they are.
    readImage: (name) =>
      Promise.resolve(`data:image/jpeg;base64,${'A'.repeat(name === 'big.jpg' ? 4 * 1024 ** 2 : 10)}`),
    saveImage: () => Promise.resolve('small.jpg'),
    parentUnderway: async (titles) => void underway.push(titles),
    parentSendFile: (name) => {
      sent.push(name)
      return Promise.resolve(replies.shift() as never)
    },
  })
  await sendToParents(sending)
  expect(sent).toEqual(['1.jpg', 'small.jpg', '3.jpg'])
  // Told once when the title is entered and once when it is cleared; cleared titles are filtered
  // out, which leaves the empty list.
  expect(underway).toEqual([['口算'], []])
  // 3 photos less 1 problem makes 2 sent. The shrunk copy is counted although it was the one
  // refused.
  expect(useSubmitNotes.getState().a1?.text).toBe(
    '发出 2 张，1 张没成功（原因：太大了）（已自动压缩 1 张超大图），可稍后再点一次重发',
  )

  // Without an answer nobody knows whether it arrived.
  replies.push({ ok: false, error: '连不上家长服务', unsure: true })
  // Only big.jpg goes out again, yet the text still says 2, because photos that arrived earlier
  // count as sent. The one problem is unsure, so the part about failures is left out.
  await sendToParents(sending)
  expect(useSubmitNotes.getState().a1?.text).toMatch(/^发出 2 张，1 张可能没送到（原因：连不上家长服务）/)

  // The next attempt is for the one that failed; after that everything can be sent anew.
  for (const again of [['small.jpg'], ['1.jpg', 'small.jpg', '3.jpg']]) {
    sent.length = 0
    replies.push(...again.map(() => ({ ok: true }) as const))
    await sendToParents(sending)
    // The full success of the first round clears what is remembered as arrived, so the second
    // sends all three. The last round must succeed too: the next test uses 'a1' and 1.jpg again,
    // and a remembered photo would be skipped.
    expect(sent).toEqual(again)
    expect(useSubmitNotes.getState().a1?.text).toMatch(/^已把 3 张/)
  }
})

test.each([
  [
    'one photo',
    homework({ images: { before: [], after: ['1.jpg', '3.jpg'] } }),
    ['1.jpg', '3.jpg'],
    /^已把 2 张/,
  ],
  ['the homework', null, ['1.jpg'], /^已把 1 张/],
])('what is deleted while photos are sent goes to nobody: %s', async (_, left, expected, told) => {
  let now: Assignment | null = homework({ images: { before: [], after: ['1.jpg', '2.jpg', '3.jpg'] } })
  const sent: string[] = []
  fakeBridge({
    getAssignment: () => Promise.resolve(now),
    parentStatus: () => Promise.resolve({ linked: true, lastPullAt: 0, parents: [] } as never),
    parentSendFile: (name) => {
      sent.push(name)
      // The record changes during the first sending. The loop still walks the three names it began
      // with, but reads the homework again before each: one photo gone gives 3 − 1 = 2, no
      // homework at all gives 3 − 2 = 1.
      now = left
      return Promise.resolve({ ok: true } as never)
    },
  })
  await sendToParents(now)
  expect(sent).toEqual(expected)
  expect(useSubmitNotes.getState().a1?.text).toMatch(told)
})

test('no photo is sent where the service knows no parent', async () => {
  const parentSendFile = vi.fn()
  fakeBridge({
    // A `lastPullAt` other than 0 makes the empty list of parents count; with 0, as in the tests
    // above, the photos are sent all the same.
    parentStatus: () => Promise.resolve({ linked: true, lastPullAt: 1, parents: [] } as never),
    parentSendFile,
  })
  await sendToParents(homework({ images: { before: [], after: ['1.jpg'] } }))
  expect(useSubmitNotes.getState().a1).toMatchObject({
    tone: 'wrong',
    text: expect.stringContaining('还没有家长绑定'),
  })
  expect(parentSendFile).not.toHaveBeenCalled()
})

test('a recording survives a failed submission, and the microphone is let go in every case', async () => {
  const tracks: { readyState: string; stop(): void }[] = []
  const stream = () => {
    const track = { readyState: 'live', stop: () => void (track.readyState = 'ended') }
    // Every opened microphone is collected, so that the end of the test can check them all.
    tracks.push(track)
    return { getTracks: () => [track] }
  }
  class FakeRecorder {
    static isTypeSupported = (type: string) => type === 'audio/webm'
    state = 'inactive'
    mimeType = 'audio/webm'
    ondataavailable = (_: { data: Blob }) => {}
    onstop = () => {}
    start = () => void (this.state = 'recording')
    /**
     * Delivers the data and then `onstop` before it returns, so the clip can be looked at right
     * after `stop()`. A browser does this later, but in the same order.
     */
    stop() {
      this.state = 'inactive'
      this.ondataavailable({ data: new Blob(['sound']) })
      this.onstop()
    }
  }
  vi.stubGlobal('MediaRecorder', FakeRecorder)
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia: () => Promise.resolve(stream()) } })
  vi.stubGlobal('URL', { createObjectURL: () => 'blob:1', revokeObjectURL: () => {} })
  // The first submission fails and later ones succeed.
  const keep = vi.fn().mockRejectedValueOnce(new Error('磁盘满了')).mockResolvedValue(undefined)
  const clip = new ClipRecorder('audio', keep)
  await clip.start()
  expect(clip.state.getState().status).toBe('recording')
  clip.stop()
  expect([await clip.submit(), clip.state.getState()]).toMatchObject([
    false,
    { status: 'done', error: '磁盘满了', preview: 'blob:1' },
  ])
  expect(await clip.submitFile(new File([], 'a.txt'))).toBe(false)
  expect(clip.state.getState()).toMatchObject({
    status: 'done',
    error: '请选择一段音频文件（mp3 / wav / m4a…）',
  })
  expect(await clip.submit()).toBe(true)
  // The second call of `keep` is the repeated recording, which also proves that a.txt was turned
  // away before it got there.
  expect(keep.mock.calls[1]![0]).toMatch(/^录音-\d{8}-\d{6}\.webm$/)

  const late = new ClipRecorder('audio', keep)
  const starting = late.start()
  // Closed before the microphone was granted; the stream that comes afterwards must be stopped as
  // well.
  late.close()
  await starting

  // The window is closed to the tray: once while the microphone opens, once in the middle of a sentence.
  const left = new ClipRecorder('audio', keep)
  const opening = left.start()
  left.leave()
  await opening
  expect(left.state.getState().status).toBe('idle')
  await left.start()
  left.leave()
  // Leaving in the middle of recording ends the clip but keeps it for submission, unlike leaving
  // while the microphone opens, which ends in 'idle'.
  expect(left.state.getState()).toMatchObject({ status: 'done', preview: 'blob:1' })
  // Four streams: one for `clip`, one for `late` and two for `left`.
  expect(tracks.map(({ readyState }) => readyState)).toEqual(Array(4).fill('ended'))
})
