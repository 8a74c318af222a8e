// `dialog`: asks the user through the desktop's own dialogs. A test answers in the user's place.
import { execFile } from 'node:child_process'
import { homedir } from 'node:os'
import { isAbsolute, join } from 'node:path'
import { isHeadless } from './browser/launch'
import { findProgram } from './browser/find'
import { record } from './records'

type Filter = { name: string; extensions: string[] }
type FileOptions = { title?: string; defaultPath?: string; filters?: Filter[]; properties?: string[] }
type MessageOptions = {
  message: string
  detail?: string
  title?: string
  type?: string
  buttons?: string[]
  cancelId?: number
}
type Kind = 'open' | 'save' | 'message'
/** Chosen paths, or the number of the pressed button; null when the user cancelled. */
export type Answer = string[] | number | null

const NO_DIALOG = '这里弹不出选择文件的窗口：没有显示器，或者没有安装 zenity。'

/**
 * Undefined until `scriptDialogs` runs. At most one of the two queues holds anything: an answer is
 * queued only while no dialog waits, and a dialog waits only while no answer is queued.
 */
let scripted: { answers: Answer[]; open: ((answer: Answer) => void)[] } | undefined

/** From now on `answerDialog` stands in for the user. */
export function scriptDialogs(): void {
  scripted ??= { answers: [], open: [] }
}

/** Answers the dialog that has been open the longest, or else the next one to open. */
export function answerDialog(answer: Answer): void {
  const open = scripted?.open.shift()
  if (open) open(answer)
  else scripted?.answers.push(answer)
}

function ask(kind: Kind, options: FileOptions | MessageOptions): Promise<Answer> {
  record('dialog', { kind, ...options })
  if (scripted) {
    const answer = scripted.answers.shift()
    // Only undefined means an empty queue. Null is a real answer, a cancelled dialog, and must not
    // wait for another.
    return answer === undefined
      ? new Promise((resolve) => scripted?.open.push(resolve))
      : Promise.resolve(answer)
  }
  const program = isHeadless() ? undefined : findProgram('zenity')
  // Rejects instead of answering null, so a caller can tell a dialog that couldn't open from a
  // user who cancelled.
  if (!program) return Promise.reject(new Error(NO_DIALOG))
  const message = kind === 'message'
  return run(
    program,
    message ? messageArgs(options as MessageOptions) : fileArgs(kind, options),
    (code, output) => {
      // For a message the printed label decides and the exit code is ignored. For files a non-zero
      // code or no output counts as cancelled; otherwise each line is a path, which relies on the
      // separator set in `fileArgs`.
      if (message) return buttonOf(options as MessageOptions, output)
      return code === 0 && output ? output.split('\n') : null
    },
  )
}

const run = (
  program: string,
  args: string[],
  read: (code: number, output: string) => Answer,
): Promise<Answer> =>
  new Promise((resolve, reject) => {
    const child = execFile(program, args, (error, output) => {
      // A numeric code means that the program ran and ended with a non-zero status, as after a
      // cancel, and `read` judges that. A string such as ENOENT, or null after a signal, leaves no
      // answer to read.
      if (error && typeof error.code !== 'number') return reject(error)
      resolve(read(child.exitCode ?? 1, output.replace(/\n$/, '')))
    })
  })

/**
 * A relative `defaultPath` counts from the home folder: with /home/u, `a.txt` gives /home/u/a.txt,
 * and the default `./` gives /home/u/, where `join` keeps the trailing slash that marks a folder.
 */
function fileArgs(
  kind: Kind,
  { title, defaultPath = './', filters = [], properties = [] }: FileOptions,
): string[] {
  const patterns = (extensions: string[]) => extensions.map((extension) => `*.${extension}`).join(' ')
  return [
    '--file-selection',
    ...(kind === 'save' ? ['--save', '--confirm-overwrite'] : []),
    ...(title ? [`--title=${title}`] : []),
    // Without a place to start from, the dialog lists recent files, among which no folder can be chosen.
    `--filename=${isAbsolute(defaultPath) ? defaultPath : join(homedir(), defaultPath)}`,
    ...(properties.includes('openDirectory') ? ['--directory'] : []),
    ...(properties.includes('multiSelections') ? ['--multiple', '--separator=\n'] : []),
    ...filters.map(({ name, extensions }) => `--file-filter=${name} | ${patterns(extensions)}`),
  ]
}

/**
 * `--switch` drops zenity's own buttons, so only the extra ones remain, and `--no-markup` shows
 * characters like < and & as they are. An empty list of buttons still gives one, OK.
 */
function messageArgs({ message, detail, title, buttons = ['OK'] }: MessageOptions): string[] {
  const [first = 'OK', ...others] = buttons
  return [
    '--question',
    '--no-markup',
    '--switch',
    `--text=${detail ? `${message}\n\n${detail}` : message}`,
    ...(title ? [`--title=${title}`] : []),
    ...[first, ...others].map((label) => `--extra-button=${label}`),
  ]
}

/**
 * Turns the printed label into its index. With Save, Discard and Cancel, the output `Discard`
 * gives 1; a label that isn't in the list gives `cancelId`, or else the last index, here 2. Of two
 * equal labels the first wins.
 */
function buttonOf({ buttons = ['OK'], cancelId }: MessageOptions, output: string): number {
  const pressed = buttons.indexOf(output)
  return pressed >= 0 ? pressed : (cancelId ?? buttons.length - 1)
}

/** The owner window may come first; the desktop places the dialog by itself. */
const optionsOf = <T extends object>(args: [unknown, T] | [T]): T =>
  (args.length > 1 ? args[1] : args[0]) as T

export const dialog = {
  async showOpenDialog(...args: [unknown, FileOptions] | [FileOptions]) {
    const paths = await ask('open', optionsOf(args))
    return Array.isArray(paths) ? { canceled: false, filePaths: paths } : { canceled: true, filePaths: [] }
  },
  async showSaveDialog(...args: [unknown, FileOptions] | [FileOptions]) {
    const paths = await ask('save', optionsOf(args))
    const path = Array.isArray(paths) ? paths[0] : undefined
    return path ? { canceled: false, filePath: path } : { canceled: true, filePath: '' }
  },
  async showMessageBox(...args: [unknown, MessageOptions] | [MessageOptions]) {
    const options = optionsOf(args)
    const answer = await ask('message', options)
    const response = typeof answer === 'number' ? answer : buttonOf(options, '')
    return { response, checkboxChecked: false }
  },
  // Doesn't go through `ask`: it returns at once, needs no display and takes no scripted answer.
  showErrorBox(title: string, content: string): void {
    record('error-box', { title, content })
    console.error(`${title}\n${content}`)
  },
}
