import fs from 'node:fs'
import path from 'node:path'
import type { ImportReply } from '../../common/records/shell'
import { reachLater, whenFree } from '../base/busy'
import { endDataLife } from '../base/dataLife'
import { machineRoot } from '../base/dataRoot'
import { putInPlace } from '../base/files'
import { errorText, logLine } from '../base/log'
import { whenSaved } from '../base/saves'
import { markPagesStale } from '../base/staleness'
import { getSettings, invalidateSettingsCache } from '../settings/store'
import { assignments } from '../store/tables'
import type { UserState } from '../users/registry'
import { refuse, whyFailed } from './backup'
import {
  checkSpace,
  copyFile,
  entriesLater,
  forEachOf,
  isSame,
  progressOf,
  type Entry,
  type Tree,
} from './copyTree'
import {
  beginExchange,
  beginImport,
  cameFor,
  checkFree,
  exchange,
  forgetImport,
  waitingRoom,
  writeRecord,
  type Mark,
} from './exchange'
import { compareHomework, isDamaged, tableOf } from './homework'
import { layoutOf, withoutUsersFolder } from './layout'
import { damagedRecords, mergeRecords, usersOf } from './records'
import { freeReplacedName, IMPORT_MARK, isOwnPast, isPhoto } from './rules'
import { forWhom, homeOf, whyNotBack, workersAmong } from './whom'
import { spoilerText, whyNot } from './whyNot'

/** What other features do before and after data is copied over the present, also when that fails; start-up fills it. */
export const aroundImport: { before?: () => Promise<void>; after: () => void }[] = []

/** Puts a backup in the place of the present data; what it lacks stays, and what it replaces is kept aside. */
export async function importFrom(
  chosen: string,
  tell: (percent: number) => void = () => {},
): Promise<ImportReply> {
  const root = machineRoot()
  if (!chosen) return refuse('没有收到要导入的文件夹')
  const dir = withoutUsersFolder(chosen)
  let [held, begun] = [false, false]
  try {
    const why = await whyNot(dir, root)
    if (why) return refuse(why)
    const known = await whenFree(() => usersOf(root))
    const layout = await whenFree(() => layoutOf(dir, known))
    const whyNotHere = whyNotBack(dir, layout, known)
    if (whyNotHere) return refuse(whyNotHere)
    const workers = await workersAmong(known)
    const spoiled = await whenFree(() => damagedRecords(dir))
    // Without the list nobody knows whose homework would take the place of whose.
    if (workers.length > 0 && spoiled.includes('users.json')) return refuse(spoilerText('users.json'))

    await forgetImport()
    await beginImport(dir)
    const { comes, untouched, ownSettings } = await forWhom(dir, layout, known, workers)
    spoiled.push(...(await gather(dir, comes.trees, tell)))
    const { newer, leaving } = await whatLeaves(dir, comes.trees, known)
    // A page that has loaded anew meanwhile lets the pupil change his nickname.
    const { records, added } = await whenFree(() => mergeRecords(dir, usersOf(root), comes))
    // Records that can't be found count as those of a backup that has none.
    await fs.promises.access(dir)
    // What still runs was made from the present homework, and would go into that of the backup.
    endDataLife()
    held = true
    await Promise.allSettled(aroundImport.map(({ before }) => before?.()))
    const write = (name: string, record: object) => writeRecord(path.join(waitingRoom(), name), record)
    for (const [name, record] of Object.entries(records)) await write(name, record)
    const coming = await placeNewPhotos()
    const aside = freeReplacedName()
    const mark: Mark = { dir, aside, leaving, coming }
    await write(IMPORT_MARK, mark)
    await whenFree(() =>
      whenSaved(() => {
        checkFree(mark)
        beginExchange()
        begun = true
        markPagesStale()
        exchange(mark)
      }),
    )
    begun = false
    invalidateSettingsCache()
    // A scanner may hold the file that has just been written, and everybody else needs the settings.
    await Promise.allSettled([whenFree(getSettings), forgetImport()])
    // Whoever asks for homework next would hold up everybody until a whole year is read.
    await assignments.readAhead()
    logLine('backup', `数据已从 ${dir} 导入到 ${root}`)
    return {
      ok: true,
      path: chosen,
      ...(added.length > 0 && { added }),
      ...(untouched.length > 0 && { untouched }),
      ...(ownSettings && { ownSettings }),
      ...(spoiled.length > 0 && { spoiled }),
      ...(newer > 0 && { replaced: { count: newer, path: path.join(root, aside) } }),
    }
  } catch (error) {
    logLine('backup', `导入失败 ${errorText(error)}`)
    if (begun) {
      // Nothing may go on with data that don't belong together.
      held = false
      return { ...refuse(whyFailed(error, dir)), partly: true }
    }
    await forgetImport().catch(() => undefined)
    return refuse(whyFailed(error, dir))
  } finally {
    if (held) followUp()
  }
}

const waitingFor = (place: string) => path.join(waitingRoom(), path.relative(machineRoot(), place))

/** Copies what is to come into the waiting room, and looks through it there. Answers which files are damaged and stay out. */
async function gather(dir: string, trees: Tree[], tell: (percent: number) => void): Promise<string[]> {
  const files: Entry[] = []
  const spoiled: string[] = []
  for (const tree of trees) {
    for await (const entry of entriesLater(tree)) if (!entry.stat.isDirectory()) files.push(entry)
  }
  const sizeOf = (some: Entry[]) => some.reduce((sum, { stat }) => sum + stat.size, 0)
  await checkSpace(sizeOf(files.filter((file) => !mayBeHere(file))), machineRoot())
  const progress = progressOf(sizeOf(files), tell)
  await forEachOf(files, async (file) => {
    const { from, to, stat } = file
    if (mayBeHere(file) && (await isSame(file))) return progress(stat.size)
    const waiting = waitingFor(to)
    await copyFile({ from, to: waiting, stat }, progress)
    // Where there is nothing to lose, a damaged file does no harm; and whoever goes back had it.
    if (!to.endsWith('.json') || isOwnPast(dir) || !(await isDamaged(waiting))) return
    if (!fs.existsSync(to) || (await isDamaged(to))) return
    const name = path.relative(dir, from)
    // Tables belong together. Anything else may be missing, as in a backup that never had it.
    if (path.basename(to) === 'index.json') throw new Error(spoilerText(name))
    await whenFree(() => reachLater(waiting, () => fs.promises.rm(waiting)))
    spoiled.push(name)
  })
  return spoiled
}

const mayBeHere = ({ to, stat }: Entry): boolean =>
  isPhoto(to) && fs.statSync(to, { throwIfNoEntry: false })?.size === stat.size

/** What goes although the backup has nothing for its place, and how much homework that is newer here. */
async function whatLeaves(dir: string, trees: Tree[], { currentUser }: UserState) {
  const [root, mine] = [machineRoot(), homeOf(currentUser)]
  const leaving = (await whenFree(() => cameFor(dir)))
    .map((name) => path.join(root, name))
    .filter((file) => file.startsWith(path.join(mine, path.sep)))
  let all = 0
  for (const home of new Set([mine, ...trees.map(({ target }) => target)])) {
    const stays = !leaving.includes(tableOf(home))
    const { newer, strays } = await compareHomework(home, waitingFor(home), stays)
    all += newer
    leaving.push(...strays)
  }
  return { newer: all, leaving: leaving.map((file) => path.relative(root, file)) }
}

/**
 * Nobody sees new photos before the records name them, and there are thousands. Answers what else comes to where nothing
 * stands.
 */
async function placeNewPhotos(): Promise<string[]> {
  const others: string[] = []
  const tree = { source: waitingRoom(), target: machineRoot(), keep: () => true }
  for await (const { from, to, stat } of entriesLater(tree)) {
    if (stat.isDirectory() || fs.existsSync(to)) continue
    if (isPhoto(to)) {
      await fs.promises.mkdir(path.dirname(to), { recursive: true })
      await putInPlace(from, to)
    } else others.push(path.relative(machineRoot(), to))
  }
  return others
}

function followUp(): void {
  for (const { after } of aroundImport) {
    try {
      after()
    } catch (error) {
      logLine('backup', `导入后的收尾没有做完：${errorText(error)}`)
    }
  }
}
