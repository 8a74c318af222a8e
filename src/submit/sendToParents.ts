/** Sends the photos of the answers to the parents' phones. */
import { settingsPlace } from '../../common/names'
import { create } from 'zustand'
import type { Assignment } from '../../common/records/assignment'
import { titleOrHeading } from '../assignment/display'
import { readAssignment } from '../assignment/stored'
import { bridge, plainMessage } from '../bridge'
import { revisionOf } from '../images/revisions'
import { shrinkPhoto, type PhotoLimit } from '../images/shrinkPhoto'
import { untilRead } from '../window/keepReading'
import { noted } from './notes'

/** The parent service takes 3 MB of file. */
const PARENT_PHOTO: PhotoLimit = {
  limit: (2.4 * 1024 * 1024) / 0.75,
  steps: [
    [1, 0.82],
    [0.85, 0.8],
    [0.7, 0.75],
    [0.55, 0.7],
    [0.4, 0.65],
  ],
}

/** A smaller copy of a photo that the parent service would refuse. Whatever goes wrong, the photo goes as it is. */
async function copyForParent(name: string): Promise<{ name: string; shrunk: boolean }> {
  try {
    const copy = await shrinkPhoto(name, PARENT_PHOTO)
    if (copy?.shrunk) return { name: (await bridge.saveImage(copy.photo)) || name, shrunk: true }
  } catch {
    // The service tells what is wrong with it.
  }
  return { name, shrunk: false }
}

/** What arrived of a sending that failed in part, by homework: the next attempt sends only the rest. */
const arrived = new Map<string, ReadonlySet<string>>()

/** The titles of the assignments whose photos are on their way, by id. */
export const useSending = create<Readonly<Record<string, string | undefined>>>(() => ({}))

// The end of the application cuts them off, and its next start tells of it.
useSending.subscribe((titles) => {
  bridge.parentUnderway(Object.values(titles).filter((title) => title !== undefined)).catch(() => {})
})

export async function sendToParents(assignment: Assignment): Promise<void> {
  const { id, images } = assignment
  if (useSending.getState()[id]) return
  const title = titleOrHeading(assignment)
  useSending.setState({ [id]: title })
  const words = Array.from(`作业：${title}`).slice(0, 120).join('')
  await noted(id, '正在把作答照片发给家长…', () => sendAll(id, images.after, words))
  useSending.setState({ [id]: undefined })
}

async function sendAll(id: string, photos: readonly string[], words: string): Promise<string> {
  const status = await bridge.parentStatus()
  if (!status.linked)
    throw new Error(`还没绑定家长小程序：先到「${settingsPlace('parent')}」生成配对码，家长输一下就绑好了`)
  // The service would take them, and nobody would ever see them. Before it was reached, it alone can tell.
  if (status.lastPullAt && !status.parents.length)
    throw new Error(
      `还没有家长绑定这台电脑：先到「${settingsPlace('parent')}」生成配对码，家长在小程序里输入后再发`,
    )
  if (photos.length === 0) throw new Error('还没有作答照片可发：先上传（或拍摄）做完的作业照片')
  const before = arrived.get(id)
  const there = new Set<string>()
  let shrunk = 0
  const problems: string[] = []
  let unsure = 0
  let taken = 0
  for (const photo of photos) {
    // A photo that was turned since is another one.
    const version = `${photo} ${revisionOf(photo)}`
    if (before?.has(version)) {
      there.add(version)
      continue
    }
    const copy = await copyForParent(photo)
    const now = await untilRead('作业', () => readAssignment(id))
    if (!now?.images.after.includes(photo)) {
      taken++
      continue
    }
    if (copy.shrunk) shrunk++
    try {
      const reply = await bridge.parentSendFile(copy.name, words)
      if (reply.ok) there.add(version)
      else {
        problems.push(reply.error || '家长服务没给原因')
        if (reply.unsure) unsure++
      }
    } catch (error) {
      problems.push(plainMessage(error))
    }
  }
  const sent = photos.length - taken - problems.length
  if (taken === photos.length) throw new Error('照片都已经删掉了，没有发给家长')
  if (problems.length === 0) {
    arrived.delete(id)
    const smaller = shrunk ? `（其中 ${shrunk} 张超大图已自动压缩）` : ''
    return `已把 ${sent} 张作答照片发给家长小程序${smaller}，家长可保存相册或转发`
  }
  arrived.set(id, there)
  const reason = problems[0] ? `（原因：${problems[0].slice(0, 120)}）` : ''
  const smaller = shrunk ? `（已自动压缩 ${shrunk} 张超大图）` : ''
  const failed = problems.length - unsure
  const left = [failed > 0 && `${failed} 张没成功`, unsure > 0 && `${unsure} 张可能没送到`].filter(Boolean)
  throw new Error(`发出 ${sent} 张，${left.join('，')}${reason}${smaller}，可稍后再点一次重发`)
}
