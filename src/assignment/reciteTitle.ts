/** Guesses what a text to be learned by heart is called, and in which subject. */
import { withoutTasks } from '../../common/assignment/taskLines'
import { cut } from '../../common/text/cut'
import { withoutPinyin } from '../../common/text/pinyin'

interface SubjectTitle {
  subject: string
  title: string
}

const NAMELESS = '背诵内容'
const MAX_TITLE = 24
/** Two letters take the place of one character. */
const longestTitle = (english: boolean) => (english ? 2 : 1) * MAX_TITLE
const MAX_FIRST_WORDS = 12
/** Nothing that stands further on in a line belongs to its title. */
const READ_OF_LINE = 200

const count = (text: string, pattern: RegExp) => text.match(pattern)?.length ?? 0

function isEnglish(text: string): boolean {
  const letters = count(text, /[A-Za-z]/g)
  return letters > 8 && letters > 1.2 * count(text, /[\u3400-\u9fff]/g)
}

const NOTES = /〔[^〕]*〕|\[[^\]]*\]|[（(]注[^）)]*[）)]/g
// A number needs something after it that ends it, or 第一场雪 would lose its beginning.
const NUMBERING =
  /^(?:(?:第[一二三四五六七八九十百零〇\d]+(?:[课首篇章节]|单元)?(?:[、.．,，:：)）]|\s+)|[（(]\s*\d+\s*[）)]|[①-⑳]|\d+[、.．)）]|\d{1,2}\s+(?=\p{Script=Han} ?\p{Script=Han})|[-—•·])\s*)+/u
const EDGES = /^(?:题目[:：]|[\s、.,，:：;；•·—【-])+|[\s、.,，:：;；•·—】-]+$/g

const cleanLine = (line: string): string =>
  line
    .trim()
    .slice(0, READ_OF_LINE)
    .replace(NOTES, '')
    .trimStart()
    .replace(NUMBERING, '')
    .replace(/[①-⑳]/g, '')
    .replace(/\s+/g, ' ')
    .replace(EDGES, '')
    // 咏 柳, as schoolbooks print it
    .replace(/^(\p{Script=Han}) (\p{Script=Han})$/u, '$1$2')

/** Stands above a text that was copied from a book or read from a photo: 第12页, P36, 【第 1 页】. */
export const isPageMark = (line: string): boolean =>
  /^(?:【?第?\s*[\d一二三四五六七八九十]+\s*页】?|p\s?\d+|\d+\s*\/\s*\d+|[\d\s.,，、-]+)$/i.test(line)

function looksLikeTitle(line: string, longest: number): boolean {
  const { length } = Array.from(line)
  // 《春》 and 《雪》 are titles of one character.
  const isLong = length >= 2 || /^(?![一二三四五六七八九十上中下])\p{Script=Han}$/u.test(line)
  return isLong && length <= longest && !isPageMark(line) && !/[。！？；;!?]$|[，、]/.test(line)
}

/** Stands above titles, as ‹第3课›, ‹古诗三首› and ‹全文如下› do. */
const HEADING = /第.{1,3}课|课文|单元|年级|古诗|文言文|诵读|晨读|日积月累|园地|如下|以下|下面|unit/i

const isOrder = (line: string) => !withoutTasks(line)

/** Signs within a first line belong to a title such as 雷锋叔叔，你在哪里, unless the next line is a verse as long. */
function isHeading(line: string, next: string, longest: number): boolean {
  const characters = (text: string) => count(text, /\p{Script=Han}/gu)
  return (
    line.length > 1 &&
    line.length <= longest / 2 &&
    !/[。；;，,、…]$/.test(line) &&
    (characters(line) === 0 || characters(line) !== characters(next)) &&
    !isOrder(line)
  )
}

/** A dot stands in 沁园春·长沙 as well as in 唐·李白. */
const isAuthorLine = (line: string): boolean =>
  /^[（(〔[]?(?:先秦|[东西]?[汉晋]|三国|南北朝|隋|唐|[南北]?宋|元|明|清|近代|现代|当代)代?[·・]|〔[^〕]{0,8}〕|^[（(]?[唐宋元明清][)）]|^作者[:：]|著$/.test(
    line.trim(),
  )

/** The tune of a poem and its title, which no author is called: 念奴娇 赤壁怀古, 清平乐 村居. */
const TWO_NAMES =
  /^(?:\p{Script=Han}{2,3}|水调歌头|己亥杂诗) (?:其.|雪|村居|秋思|咏梅|长沙|长征|元夕|采薇|蒹葭|关雎|娄山关|大柏地|(?!纳兰性德|.[代朝]|北宋|南宋)\p{Script=Han}{4,})$/u

/** 枫桥夜泊 张继, 春望（唐·杜甫）, but not 古诗 静夜思. */
function withoutAuthor(line: string): string {
  const [title, behind = ''] = line.split(
    /(?<=[\p{Script=Han}）)]) [^\p{L}\d]*(?=\p{Script=Han})|[（(](?=\p{Script=Han}{1,2}[·・])/u,
  )
  if (!title || HEADING.test(title)) return line
  return TWO_NAMES.test(`${title} ${behind}`) ? `${title} ${behind}` : title
}

const BOOK = /《([^》\n]{1,30})》/

function guessTitle(text: string, english: boolean): string {
  const lines = text.split('\n').filter((line) => line.trim() && !isPageMark(line.trim()))
  const longest = longestTitle(english)
  // 老师们、同学们： begins a speech.
  const isTitle = (line: string, at: number) =>
    !/[:：]\s*$/.test(line) &&
    (english || !isAuthorLine(line)) &&
    (looksLikeTitle(cleanLine(line), longest) ||
      (at === 0 && lines.length > 1 && isHeading(line.trim(), lines[1]!, longest)))
  const at = lines.findIndex((line) => BOOK.test(line))
  const named = BOOK.exec(lines[at] ?? '')?.[1]?.trim()
  // Below a title stands the book that the text is from, or one that it speaks of.
  const isAbove = (line: string) => HEADING.test(line) || isOrder(line)
  if (named && !lines.slice(0, at).some((line, i) => isTitle(line, i) && !isAbove(line))) return named
  const title = lines.find(isTitle)
  if (title) return withoutAuthor(cleanLine(title))
  const first = withoutAuthor(cleanLine(lines[0] ?? ''))
  const words = cut(first.split(/[，。！？；、,.!?;:：]/)[0] ?? '', MAX_FIRST_WORDS).trim()
  return (words || NAMELESS) + (Array.from(first).length > MAX_FIRST_WORDS ? '…' : '')
}

export function guessReciteSubjectTitle(text: string): SubjectTitle {
  const plain = text.replace(/\r\n?/g, '\n').trim()
  if (!plain) return { subject: '语文', title: NAMELESS }
  const english = isEnglish(withoutPinyin(plain))
  return {
    subject: english ? '英语' : '语文',
    title: cut(guessTitle(plain, english), longestTitle(english)).trim(),
  }
}
