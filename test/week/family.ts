// The parents' side of the week: the pairing with their phones, the files that they sent, the photos that they got.
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { SentItem } from '../../common/records/parent'
import { writeAtomic } from '../../main/base/files'
import { inboxPath, noteReceived, inboxFilePath } from '../../main/parent/inbox'
import type { ParentLinkState } from '../../main/parent/link'
import { imagePath } from '../../main/images/images'
import { loadAssignments } from '../../main/store/assignments'
import { filesFromParents } from '../samples/fromParents'

/** Pairs the computer; the token stands in clear, as in files of earlier versions, which every system can read. */
export async function writeFamily(
  dir: string,
  link: ParentLinkState,
  moment: (daysAgo: number, hour: number, minute?: number) => number,
): Promise<void> {
  writeFileSync(join(dir, 'device-id'), link.machineCode)
  writeFileSync(join(dir, 'parent-link.json'), JSON.stringify(link, null, 2))
  for (const [i, { body, ...file }] of (await filesFromParents()).entries()) {
    const createdAt = moment(2 - i, 12, 40)
    writeAtomic(inboxPath(i + 1, file.fileName), body)
    await noteReceived(i + 1, { ...file, createdAt, savedAt: createdAt })
  }
  const items = loadAssignments()
    .sort((a, b) => a.createdAt - b.createdAt)
    .flatMap(({ title, images, createdAt }) => images.after.map((name) => ({ title, name, createdAt })))
    .map(({ title, name, createdAt }, i): SentItem => ({
      id: i + 1,
      fileName: name,
      note: `作业：${title}`,
      mime: 'image/jpeg',
      createdAt: createdAt + 50 * 60_000,
      srcPath: imagePath(name),
      thumbUrl: `appimg://${name}`,
    }))
  writeFileSync(inboxFilePath('sent.json'), JSON.stringify({ nextId: items.length + 1, items }, null, 2))
}
