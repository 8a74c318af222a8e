// Replies about what a pupil says or writes: the checks before homework is done, recitation, and short summaries.
import { materialIn } from '../samples/find'
import type { Material } from '../samples/exercises'
import type { ChatAsk } from './chat'

interface Question {
  question: string
  answer: string
}

const WORDS: Question[] = [
  { question: 'rubbish 的中文意思是什么？', answer: '垃圾' },
  { question: '「折叠」用英语怎么说？', answer: 'fold' },
  { question: 'borrow 的中文意思是什么？', answer: '借入' },
  { question: '「独立」这个单词怎么拼？', answer: 'independence' },
]

/**
 * `quiz.ask` and `judge` both build their questions here, and `judge` finds the answer by
 * comparing the question text exactly. Changing the wording or the cut at 24 therefore has to
 * happen in this one place.
 */
const questionsOf = ({ title, points }: Material): Question[] =>
  title.includes('单词')
    ? WORDS
    : points.map(({ name, text }) => ({ question: `「${text.slice(0, 24)}」说的是什么？`, answer: name }))

/** Letters and characters that two texts share, from 0 to 1 of the first. */
function shared(wanted: string, said: string): number {
  // Punctuation and spaces are dropped first. Each remaining letter counts if it occurs anywhere
  // in `said`, whatever the order: `fold` against `old` gives 3 of 4, or 0.75. The divisor of at
  // least 1 makes an empty `wanted` score 0 instead of NaN.
  const letters = [...wanted.replace(/[^\p{L}\p{N}]/gu, '')]
  return letters.filter((letter) => said.includes(letter)).length / Math.max(1, letters.length)
}

/**
 * Drops the first line. Without a line break `indexOf` gives -1, the slice starts at 0 and the
 * whole text stays.
 */
const saidIn = ({ user }: ChatAsk) => user.slice(user.indexOf('\n') + 1)

/**
 * `[^]*` also matches line breaks, so questions and answers may run over several lines. With a
 * known question, giving up or sharing less than 0.7 of the answer's letters counts as wrong.
 * Otherwise only the phrases for giving up decide.
 */
function judge({ user, system }: ChatAsk): string {
  const [, question = '', answer = ''] = /^题面：([^]*)\n学生的回答：([^]*)$/.exec(user) ?? []
  const material = materialIn(system)
  const known = material && questionsOf(material).find((one) => one.question === question)
  const lost = /不知道|不会|忘了/.test(answer)
  if (known && (lost || shared(known.answer, answer) < 0.7)) {
    return `[错] 正确答案是「${known.answer}」，把它和题目连起来再说一遍。`
  }
  return lost ? '[错] 先别急，再回课文里找一找那一句。' : '[对] 答得准确，意思也说清楚了。'
}

function recited(ask: ChatAsk): string {
  const text = ask.system.split('作业内容原文：\n')[1] ?? ''
  // Both limits are exclusive: a share of 0.5 gets the middle verdict, exactly 0.35 the lowest. If
  // the marker before the text is absent, the text is empty and the share is 0.
  const part = shared(text, saidIn(ask))
  const [match, quality] =
    part > 0.7
      ? ['主要内容都对上了', '顺序清楚，意思也准确，可以再连起来背一遍']
      : part > 0.35
        ? ['前半部分对上了，后面的还没有背到', '背出来的部分意思准确，从停下的那一句接着练就好']
        : ['只对上了开头几句', '先把第一段读三遍，再合上书试一次']
  return `匹配度评价：${match}。\n背诵内容评价：${quality}。`
}

/** The first characters of every clause, taken unchanged from the text; orders and reminders are not learnt. */
function cores({ user }: ChatAsk): string {
  const { paragraphs } = JSON.parse(user) as { paragraphs: string[] }
  const clauses = (text: string) => text.split(/[，；。！？!?…,;\n]/).filter((clause) => clause.trim())
  // Takes the first run of two or more Latin letters, otherwise the first two characters.
  // 床前明月光，疑是地上霜。 yields 床前 and 疑是.
  const core = (clause: string) => /[A-Za-z]{2,}/.exec(clause)?.[0] ?? clause.trim().slice(0, 2)
  // A line with 背诵《 is skipped only if no `：` follows, so 背诵《静夜思》 is an order while 背诵《静夜思》：床前明月光
  // is kept. Skipped paragraphs still get an empty list, which keeps the result in step with the
  // input.
  const isLearnt = (text: string) => !/作业|背诵《[^：]*$|抄写|家长|签字/.test(text)
  return JSON.stringify({
    paragraphs: paragraphs.map((text) => ({ cores: isLearnt(text) ? clauses(text).map(core) : [] })),
  })
}

function edited({ user }: ChatAsk): string | undefined {
  if (!user.startsWith('{')) return undefined
  const { text, instruction } = JSON.parse(user) as { text: string; instruction: string }
  if (text && /角标|序号|编号/.test(instruction)) {
    // Circled numbers go wherever they stand, ordinary numbers only at the start of a line: `1.
    // 床前①` becomes `床前`.
    const clean = text.replace(/[①-⑳]|^\d+[.、]\s*/gm, '')
    return JSON.stringify({ text: clean, reply: '角标和编号去掉了，别的没有动。' })
  }
  if (/静夜思/.test(instruction)) return undefined
  return JSON.stringify(
    text
      ? { text, reply: '要改哪一句？把那一句读给我听就行。' }
      : { text: instruction, reply: '先把你说的记下来了，接着说就行。' },
  )
}

function merged({ user }: ChatAsk): string | undefined {
  const [, subject = '', range = ''] = /^这是【(.+?)】在 (.+?) 这段时间/.exec(user) ?? []
  const blocks = new Map<string, Set<string>>()
  let lines = new Set<string>()
  // Two spaces open a branch, deeper lines belong to the latest branch, and unindented lines such
  // as a map's title are passed over. A branch name seen before gets its old set back, so the same
  // topic from several maps is merged and repeated lines are kept once. Four spaces are cut,
  // turning a detail into a top-level item under its `##` heading.
  for (const [, indent = '', text = ''] of user.matchAll(/^( *)- (.+)$/gm)) {
    if (indent.length === 2) {
      lines = blocks.get(text) ?? new Set()
      blocks.set(text, lines)
    } else if (indent.length > 2) lines.add(`${indent.slice(4)}- ${text}`)
  }
  if (!blocks.size) return undefined
  const branches = [...blocks].flatMap(([name, points]) => [`## ${name}`, ...points])
  return ['```markmap', `# ${subject} · ${range}`, ...branches, '```'].join('\n')
}

/** The names of the knowledge points that come closest to what was asked. */
function gist({ user }: ChatAsk): string | undefined {
  const material = materialIn(user)
  return material?.points
    .slice(0, 2)
    .map(({ name }) => name)
    .join('、')
}

function turnsGist({ user }: ChatAsk): string | undefined {
  if (!user.startsWith('{')) return undefined
  const { turns } = JSON.parse(user) as { turns: { text: string }[] }
  const unsure = turns.filter(({ text }) => /不知道|不会|忘了|没把握/.test(text)).length
  return `孩子一共说了 ${turns.length} 段话，内容和作业对得上。${
    unsure ? `有 ${unsure} 处说自己还没有把握，可以再看一遍。` : '回答都比较肯定，还可以多说一点理由。'
  }`
}

function analyst(ask: ChatAsk): string | undefined {
  // The figures come from the system prompt's own list, so this pattern has to follow that line
  // format exactly.
  const rows = [...ask.system.matchAll(/^ {2}- (.+?)：共 (\d+) 条（待复习 (\d+) \/ 已掌握 (\d+)）/gm)]
  if (!rows.length)
    return /没有错题/.test(ask.system)
      ? '这段时间还没有错题记录。批改过作业以后，这里就看得出来了。'
      : undefined
  const [, subject, total, open, mastered] = rows[0]!
  const text = `**${subject}**最需要先看：一共 ${total} 道错题，${open} 道还没有复习，${mastered} 道已经掌握。\n\n今天从最早的那一道开始，重做一遍，再说说当时错在哪一步。`
  if (!/图|画|对比|分布/.test(ask.user)) return text
  const most = Math.max(...rows.map((row) => Number(row[2])))
  const bars = rows.map(([, name, all, left, done], i) => {
    const y = 20 + i * 44
    // The largest total spans 300 units. If it is 10, one question is 30 wide: a subject with 2
    // mastered and 3 open gets a green bar of 60 from x=90, then a red one of 90 from x=150.
    const unit = 300 / most
    const width = Number(done) * unit
    return `  <text x="10" y="${y + 20}" font-size="16">${name}</text>
  <rect x="90" y="${y}" width="${width}" height="28" fill="#2E9E6B"></rect>
  <rect x="${90 + width}" y="${y}" width="${Number(left) * unit}" height="28" fill="#D64545"></rect>
  <text x="${100 + Number(all) * unit}" y="${y + 20}" font-size="16">掌握 ${done}，待复习 ${left}</text>`
  })
  const height = 30 + rows.length * 44
  return `${text}\n\n\`\`\`html\n<svg viewBox="0 0 600 ${height}" width="100%" role="img" aria-label="各科错题数">\n${bars.join('\n')}\n</svg>\n\`\`\``
}

/**
 * Keyed by prompt id. An entry returns undefined when the request holds nothing it can work from,
 * such as no known material.
 */
export const CHECKS: Record<string, (ask: ChatAsk) => string | undefined> = {
  'quiz.recite': recited,
  'quiz.summarize': ({ system, user }) => {
    const points = materialIn(system)?.points.map(({ name }) => name) ?? []
    // Names only the first point whose letters are too little covered, even if several are
    // missing.
    const missed = points.find((name) => shared(name, user) < 0.7)
    return `你抓住了主要内容，说得也清楚。${missed ? `还有一点没有提到：${missed}，想一想它在哪里用上了。` : '要点都说到了，可以再补一句自己的想法。'}`
  },
  'quiz.ask': ({ system }) => {
    const material = materialIn(system)
    const questions = material ? questionsOf(material).map(({ question }) => question) : []
    return questions.length ? JSON.stringify({ questions: questions.slice(0, 4) }) : undefined
  },
  'quiz.judge': judge,
  'quiz.wrap': ({ user }) => {
    const named = /第 ?[\d一二三四五六七八九十]+ ?题/.exec(user)?.[0]
    return named
      ? `你说到了${named}，能知道自己哪里拿不准，这很有用。明天先从它看起，把卡住的那一步写出来。`
      : '小结说得很实在。要是再想想哪一题最没把握，明天就知道从哪里看起了。'
  },
  'recite.cores': cores,
  'recite.aiEdit': edited,
  'kb.merge': merged,
  'review.askGist': gist,
  'review.quizGist': turnsGist,
  'report.analyst': analyst,
}
