import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Assignment } from '../../common/records/assignment'
import type { ParentDailySummary, ParentPhotoPush } from '../../common/records/parent'
import type { VeskoAPI } from '../../common/bridge/tables'
import { makeAssignment } from '../assignment/records'
import { fakeBridge } from '../bridge'
import { fakePixels } from '../images/fakePixels'
import { markParentSummaryDirty } from '../window/summaryDirty'
import { watchParentSummary } from './daily'
import { pushDayPhotos } from './photos'
import { syncWeeklyReview } from './weekly'

const DAY = '2026-03-05'
let stored: Assignment[]
let linked: boolean
let accepts: boolean
let summaries: ParentDailySummary[]
let reviews: string[]
let photos: ParentPhotoPush[]
let wantSummary = () => {}
let stop = () => {}

const reply = async () => (accepts ? { ok: true as const } : { ok: false as const, error: '忙' })
const members = (): Partial<VeskoAPI> => ({
  parentStatus: async () => ({ linked }) as never,
  getSettings: async () => ({ nickname: '小满' }) as never,
  listAssignments: async (day) => stored.filter(({ date }) => date === day),
  listAssignmentWork: async () => stored,
  getAssignment: async (id) => stored.find((one) => one.id === id) ?? null,
  listWrongItems: async () => [],
  opLog: async () => [],
  qaLog: async () => [],
  parentPushSummary: (summary) => (summaries.push(summary), reply()),
  parentPushWeeklyReview: (text) => (reviews.push(text), reply()),
  parentPushPhoto: (photo) => (photos.push(photo), reply()),
  readImage: async (name) => `data:image/jpeg;base64,${'A'.repeat(Number(/\d+/.exec(name)?.[0]))}`,
  onParentWantSummary: (listener) => ((wantSummary = listener), () => {}),
})

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(`${DAY}T20:00`), toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  localStorage.clear()
  stored = [makeAssignment(DAY, { title: '练习' })]
  linked = accepts = true
  summaries = []
  reviews = []
  photos = []
  fakeBridge(members())
})
afterEach(() => {
  stop()
  fakeBridge(null)
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const after = (ms: number) => vi.advanceTimersByTimeAsync(ms)

it('sends the day once after a burst of work, and again only when it has changed or a parent asks', async () => {
  stop = watchParentSummary()
  await after(0)
  expect(summaries).toHaveLength(1)
  markParentSummaryDirty()
  await after(30_000)
  expect(summaries).toHaveLength(1)

  stored = [makeAssignment(DAY, { title: '练习', studyStatus: 'submitted' })]
  markParentSummaryDirty()
  await after(10_000)
  markParentSummaryDirty()
  await after(19_999)
  expect(summaries).toHaveLength(1)
  await after(1)
  expect(summaries.map(({ study }) => study.completed)).toEqual([0, 1])
  wantSummary()
  await after(0)
  expect(summaries).toHaveLength(3)
})

it("tries a refused day again, and keeps a day that can't be read to itself", async () => {
  accepts = false
  stop = watchParentSummary()
  await after(0)
  markParentSummaryDirty()
  await after(20_000)
  expect(summaries).toHaveLength(2)
  accepts = true
  fakeBridge({ ...members(), listAssignments: () => Promise.reject(new Error('locked')) })
  wantSummary()
  await after(0)
  expect(summaries).toHaveLength(2)
})

it('sends nothing from a computer that is not linked', async () => {
  linked = false
  stop = watchParentSummary()
  markParentSummaryDirty()
  await after(20_000)
  await syncWeeklyReview()
  expect([summaries, reviews, photos]).toEqual([[], [], []])
})

it('sends the weekly review once for each text that was taken', async () => {
  accepts = false
  await syncWeeklyReview()
  accepts = true
  await syncWeeklyReview()
  await syncWeeklyReview()
  expect(reviews).toHaveLength(2)
  stored = []
  await syncWeeklyReview()
  expect(reviews).toHaveLength(2)
})

const withPhotos = (before: string[], after: string[]) => [
  makeAssignment(DAY, { id: 'a', title: '练习', images: { before, after } }),
]
const sent = () => photos.splice(0).map(({ seq, photoTotal, fileName }) => `${seq}/${photoTotal} ${fileName}`)

it('sends each photo once, all of them again when there are more, and goes on after a refusal', async () => {
  const before = ['5.jpg', '6.jpg']
  await Promise.all([pushDayPhotos(DAY, withPhotos(before, [])), pushDayPhotos(DAY, withPhotos(before, []))])
  expect(sent()).toEqual(['001/2 5.jpg', '002/2 6.jpg'])
  accepts = false
  await pushDayPhotos(DAY, withPhotos(before, ['7.jpg', '8.jpg']))
  expect(sent()).toEqual(['001/2 7.jpg'])
  accepts = true
  await pushDayPhotos(DAY, withPhotos(before, ['7.jpg', '8.jpg']))
  await pushDayPhotos(DAY, withPhotos(before, ['7.jpg', '8.jpg', '9.jpg']))
  expect(sent()).toEqual(['001/2 7.jpg', '002/2 8.jpg', '001/3 7.jpg', '002/3 8.jpg', '003/3 9.jpg'])
})

it('makes photos smaller until they fit, and leaves out one that never does', async () => {
  const encoded = fakePixels({ width: 700_000, height: 10 })
  await pushDayPhotos(DAY, withPhotos([], ['540000.jpg', '540004.jpg']))
  expect(photos.map(({ dataB64 }) => dataB64.length)).toEqual([540_000, 420_000])
  expect(encoded).toEqual(['700000x10 image/jpeg 0.8', '560000x8 image/jpeg 0.75', '420000x6 image/jpeg 0.7'])

  fakePixels({ width: 2_000_000, height: 10 })
  photos = []
  await pushDayPhotos(DAY, withPhotos([], ['540008.jpg', '3.jpg']))
  expect(sent()).toEqual(['002/2 3.jpg'])
})
