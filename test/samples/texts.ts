// What models write about the sample papers, in the form that the application's prompts demand.
import { SAMPLE_REPLIES } from '../../main/prompts/samples'
import { plain } from './drawing'
import type { Exercise, Material, Paper, Point, Sheet } from './exercises'

export const fence = (language: string, text: string) => `\`\`\`${language}\n${text}\n\`\`\``

/** Number of a page's first question. */
const firstOf = (paper: Paper, page: number) => paper.pages.slice(0, page).flat().length + 1

/**
 * Numbering goes on across pages: if page 0 holds four questions, page 1 starts at 5. The
 * handwriting line appears only when `answered` is true and the exercise has an answer, so a
 * question left blank reads the same in a filled page as in an empty one.
 */
export function transcriptOf(paper: Paper, page: number, answered = true): string {
  const first = firstOf(paper, page)
  const questions = paper.pages[page]!.map(({ ask, answer }, i) => {
    const question = `${first + i}. ${ask}`
    return answered && answer ? `${question}\n[学生手写] ${answer}` : question
  })
  return [paper.title, ...questions].join('\n')
}

export const sheetText = ({ title, lines }: Sheet) => [title, ...lines].join('\n')

const item = (label: string, text: string) => `<p><strong>${label}</strong>：${text}</p>`

/**
 * The heading carries the number and verdict as data attributes. A correct question ends after the
 * answer and the idea; every other verdict gets the full block with steps, the pupil's answer, the
 * cause and the diagnosis.
 */
function section(exercise: Exercise, no: number): string {
  const { ask, answer, verdict, right, idea, steps, reason = '', points, step, cause } = exercise
  const head = `<h2 data-no="${no}" data-verdict="${verdict}">第 ${no} 题</h2>`
  if (verdict === 'ok') return [head, item('正确答案', right), item('解题思路', idea)].join('\n')
  // Fields are parted by `｜`, and points inside a field by `；` or `＋`. Points A and B give
  // `知识点=A；B｜组合=A＋B｜…`, while a single point leaves out `组合`. A missing step or cause becomes a
  // fixed phrase, so both fields are present in either case.
  const diagnosis = [
    `知识点=${points.join('；')}`,
    ...(points.length > 1 ? [`组合=${points.join('＋')}`] : []),
    `错步=${step ?? '暂未细分到具体步骤'}`,
    `错因=${cause ?? '暂未细分到具体错因'}`,
  ].join('｜')
  // The pupil's answer falls back with `||`, so that an empty string also shows as unanswered. A
  // verdict other than `bad` is labelled unanswered at this point, since `ok` has already
  // returned.
  return [
    head,
    item('这道题在问什么', ask),
    item('解题思路', idea),
    `<ol>\n${steps.map((text) => `<li>${text}</li>`).join('\n')}\n</ol>`,
    item('正确答案', right),
    item('你的作答', answer || '〔未作答〕'),
    item('判定', verdict === 'bad' ? '❌ 错误' : '⬜ 未作答'),
    item('可能的原因', reason),
    item('知识点诊断', diagnosis),
  ].join('\n')
}

/** The report of one page, without the fence around it. */
export const reportOf = (paper: Paper, page: number): string =>
  paper.pages[page]!.map((exercise, i) => section(exercise, firstOf(paper, page) + i)).join('\n')

/**
 * Blank lines between the parts make the idea, each numbered step and the answer separate blocks
 * in Markdown.
 */
export const solutionOf = ({ idea, steps, right }: Exercise): string =>
  [idea, ...steps.map((step, i) => `${i + 1}. ${step}`), `答：${right}`].join('\n\n')

export const summaryOf = ({ about }: Material) => `这份作业${about}。`

/**
 * Indentation carries the tree: the title has none, point names have two spaces, details have
 * four. `merged` in chatChecks.ts tells branches from details by the same depths, so a change here
 * has to be matched there.
 */
export const outlineOf = ({ title, points }: Material): string =>
  [
    `- ${title}`,
    ...points.flatMap(({ name, text, exam, trap }) => [
      `  - ${name}`,
      `    - ${text.replace(/。$/, '')}`,
      ...(exam ? [`    - 常考：${exam}`] : []),
      ...(trap ? [`    - 易错：${trap}`] : []),
    ]),
  ].join('\n')

export const mapReply = (material: Material) =>
  `第一块：作业内容总结\n${summaryOf(material)}\n\n第二块：知识点思维导图\n${fence('markmap', outlineOf(material))}`

export const knowledgeListOf = ({ about, points }: Material): string =>
  [
    '<h2>作业概述</h2>',
    `<p>这份作业${about}。</p>`,
    '<h2>相关知识</h2>',
    '<ul>',
    ...points.map(({ name, text, exam, trap }) => {
      // Either note may be absent and then adds an empty string, which keeps the word `undefined`
      // out of the HTML.
      const notes =
        (exam ? `<span class="kb-exam">${exam}</span>` : '') +
        (trap ? `<span class="kb-trap">${trap}</span>` : '')
      return `  <li><strong>${name}</strong> ${text}${notes}</li>`
    }),
    '</ul>',
  ].join('\n')

type Workbench = 'Flash' | 'Cloze' | 'Quiz'

/**
 * The result goes into a double-quoted `data-answer` attribute, which a quotation mark in the text
 * would end early.
 */
const answerSafe = (text: string) => text.replace(/[。"<]/g, '')

function card({ name, text, trap }: Point): string {
  const back = trap ? `${text}容易错的地方：${trap}。` : text
  return `  <div class="fc-card">\n    <div class="fc-front">${name}说的是什么？</div>\n    <div class="fc-back">${back}</div>\n  </div>`
}

const clozeLine = ({ name, text }: Point) =>
  `    <p class="cloze-line"><span class="mask" data-answer="${answerSafe(name)}"></span>：${text}</p>`

/**
 * Every question offers the names of all points in the same order; the right one is given by its
 * text in `data-answer`, not by its position.
 */
function question({ name, text }: Point, all: Point[]): string {
  const options = all.map((point) => `<label>${point.name}</label>`).join('')
  return `    <div class="q" data-type="choice" data-answer="${answerSafe(name)}">
      <p class="q-text">「${text.replace(/。$/, '')}」说的是哪个知识点？</p>
      <div class="q-opts">${options}</div>
      <div class="q-explain">解析：这是${name}。</div>
    </div>`
}

/** One section of the practice workbench; the full set of the mathematics sample where it fits. */
export function practiceOf(material: Material, section: Workbench): string {
  const { subject, title, points } = material
  // This title takes a ready reply, for example under the key `assignment.practiceFlash`. It is
  // returned as it stands, so it must bring its own `html` fence, which the sample test extracts.
  if (title.includes('勾股定理')) return SAMPLE_REPLIES[`assignment.practice${section}`]!
  const opening = `<!-- 覆盖清单：${points.map(({ name }, i) => `${i + 1}）${name}`).join(' ')} -->
<h1 class="pw-title">${subject} · ${title} · 边学边练工作台</h1>`
  // Needs at least one point, because the group title uses the first name. That holds for `Flash`
  // too: the object below builds all three bodies before `[section]` picks one.
  const group = (kind: string, lines: string[]) =>
    `  <div class="${kind}-group" data-title="第一组：${points[0]!.name}">\n${lines.join('\n')}\n  </div>`
  const [id, body] = {
    Flash: ['flashcards', points.map(card).join('\n')],
    Cloze: ['cloze', group('cloze', points.map(clozeLine))],
    Quiz: [
      'quiz',
      group(
        'quiz',
        points.map((point) => question(point, points)),
      ),
    ],
  }[section] as [string, string]
  return fence('html', `${opening}\n<section class="pw-sec" id="${id}">\n${body}\n</section>`)
}

/**
 * Both spelling mistakes stand here twice, once in the list for reading and once as `data-err`
 * items in the order right word, wrong word. An edit to one list must be carried over to the
 * other.
 */
const WORDS_CHECK = `<h2>第 1 页 · 抄写检查</h2>
<h3>错别字</h3>
<ul>
  <li>sweap → sweep（第三行第二个，中间是两个 e）</li>
  <li>independance → independence（最后一行，结尾是 -ence）</li>
</ul>
<h3>漏项</h3>
<p>最后一行 independence 只抄了两遍，还差一遍。</p>
<h3>书写规范</h3>
<p>字母大小均匀，单词之间的距离也合适。</p>
<h2>检查总结</h2>
<p>六个单词都抄到了，有两处拼写错误。</p>
<h2>评价</h2>
<p>前面五行写得很稳。把 sweep 和 independence 各多写两遍，就都记住了。</p>
<ul data-copy-errors>
  <li data-err>「sweep」写成「sweap」（拼写）</li>
  <li data-err>「independence」写成「independance」（拼写）</li>
</ul>`

/** The check of a whole page that has no questions, inside its fence. */
export function checkReply({ title }: Material): string {
  if (title.includes('抄写')) return fence('html', WORDS_CHECK)
  return SAMPLE_REPLIES[title === '那把伞' ? 'assignment.checkEssay' : 'assignment.checkGeneric']!
}

/**
 * Runs after `plain`, so any root sign still in the text is turned into words that can be read
 * aloud.
 */
const spoken = (text: string) => plain(text).replace(/[√]/g, '根号 ')

interface Segment {
  heading: string
  text: string
  node?: string
}

/**
 * `JSON.stringify` escapes quotation marks and line breaks in the texts, and drops a `node` that
 * is undefined. Segments of the wrong-question lecture therefore have no `node` key, whereas the
 * opening of the map lecture has an empty one.
 */
const script = (segments: Segment[]) => fence('json', JSON.stringify({ segments }, null, 2))

/** A lecture on the mind map, with the node of each segment. */
export const lectureOf = ({ about, points }: Material): string =>
  script([
    { heading: '概述', text: `这份作业${spoken(about)}。我们一个一个来看，听完再回头做题。`, node: '' },
    ...points.map(({ name, text, exam, trap }) => ({
      heading: name,
      text: [
        `我们来看${name}。${spoken(text)}`,
        exam && `考试里常常这样问：${spoken(exam)}。`,
        trap && `这里最容易错的是${spoken(trap)}，做题时先停一下，看清楚再往下写。`,
      ]
        .filter(Boolean)
        .join(''),
      node: name,
    })),
  ])

/** A lecture on the questions that went wrong. */
export const wrongLectureOf = (exercises: (Exercise & { no: number })[]): string =>
  script([
    {
      heading: '概述',
      text: `这次要补的是${exercises.map(({ no }) => `第 ${no} 题`).join('、')}。我们先看错在哪一步，再把它做对。`,
    },
    ...exercises.map(({ no, answer, right, idea, reason = '' }) => ({
      heading: `第 ${no} 题`,
      text: spoken(
        `${answer ? `你写的是「${answer}」。` : '这道题空着没有写。'}${reason}${idea}所以答案是${right}。`,
      ),
    })),
  ])
