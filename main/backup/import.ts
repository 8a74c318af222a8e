import fs from 'node:fs'
import path from 'node:path'
import type { ImportReply } from '../../common/records/shell'
import { whenFree } from '../base/busy'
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
import { compareHomework, hasNews, hasWorked, isDamaged, tableOf } from './homework'
import { layoutOf, withoutUsersFolder, type Layout } from './layout'
import { mergeRecords, usersOf } from './records'
import { freeReplacedName, IMPORT_MARK, isPhoto } from './rules'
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

    await forgetImport()
    await beginImport(dir)
    const { trees, untouched } = await forWhom(layout, known)
    await gather(dir, trees, tell)
    const { newer, leaving } = await whatLeaves(dir, trees, known)
    // A page that has loaded anew meanwhile lets the pupil change his nickname.
    const { records, added } = await whenFree(() => mergeRecords(dir, usersOf(root), layout))
    // Records that can't be found count as those of a backup that has none.
    await fs.promises.access(dir)
    // What still runs was made from the present homework, and would go into that of the backup.
    endDataLife()
    held = true
    await Promise.allSettled(aroundImport.map(({ before }) => before?.()))
    const coming = await placeNewPhotos()
    const aside = freeReplacedName()
    const mark: Mark = { dir, aside, leaving, coming }
    for (const [name, record] of Object.entries({ ...records, [IMPORT_MARK]: mark })) {
      await writeRecord(path.join(waitingRoom(), name), record)
    }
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

/** Copies what is to come into the waiting room, and looks through it there. */
async function gather(dir: string, trees: Tree[], tell: (percent: number) => void): Promise<void> {
  const files: Entry[] = []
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
    // Where there is nothing to lose, a damaged file does no harm and doesn't stand in the way of the others.
    const isSpoiler =
      to.endsWith('.json') && (await isDamaged(waiting)) && fs.existsSync(to) && !(await isDamaged(to))
    if (isSpoiler) throw new Error(spoilerText(path.relative(dir, from)))
  })
}

const mayBeHere = ({ to, stat }: Entry): boolean =>
  isPhoto(to) && fs.statSync(to, { throwIfNoEntry: false })?.size === stat.size

/**
 * An import takes the place of what the child at work has, who has asked for it. Whoever else has done anything here keeps
 * it, even if the backup is his own: he may have gone on since.
 */
async function forWhom(layout: Layout, { users, currentUser }: UserState) {
  const trees: Tree[] = []
  const untouched: string[] = []
  for (const tree of layout.trees) {
    const other = users.find(({ id }) => id !== currentUser && tree.target === homeOf(id))
    if (!other || !(await hasWorked(tree.target))) trees.push(tree)
    else if (await hasNews(tree.source, tree.target)) untouched.push(other.nickname || other.name)
  }
  return { trees, untouched }
}

const homeOf = (id: string) => path.join(machineRoot(), 'users', id)

/** What goes although the backup has nothing for its place, and how much homework that is newer here. */
async function whatLeaves(dir: string, trees: Tree[], { currentUser }: UserState) {
  const [root, mine] = [machineRoot(), homeOf(currentUser)]
  const leaving = cameFor(dir)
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
