/*
 * Measures how the processor time of text readers grows with the length of a repetitive text. Each
 * row of the table names a reader and three pieces of text, from which the test builds a long
 * input: one beginning, one piece repeated, one end. The same reader runs on a shorter and a
 * sixteen times longer input, and the two efforts are divided. What a reader returns is thrown
 * away; a row fails by growing too fast or when its reader throws. The small helpers above the
 * table bring readers with more arguments, or with state, into the one-argument form that a row
 * needs.
 */
import { expect, test } from 'vitest'
import { parseLectureDiagnosis } from '../../common/lecture/diagnosis'
import { ThinkingFilter, withoutThinking } from '../../common/replies/thinking'
import { findVerdict } from '../../common/replies/verdicts'
import { escapeLooseSigns } from '../../common/text/looseSigns'
import { readMapReply } from '../../main/analysis/reply'
import { readReportPage } from '../../main/analysis/reportPage'
import { parseMergeOutput } from '../../common/knowledge/knowledgeCore'
import { buildCopyErrorsFromReport } from '../../common/lecture/copyErrors'
import { htmlToMarkdown } from '../../src/ask/materialText'
import { readPaper } from '../../src/question/paper/paper'
import { extractQuestionStem, parseQuestionNumber, wrongItemStem } from '../../src/question/question'
import { normalizeForReading, scoreReadAloud } from '../../src/assignment/readAloud'
import { guessReciteSubjectTitle } from '../../src/assignment/reciteTitle'
import { readings } from '../../src/assignment/recited'
import { parsePlannedMinutes } from '../../src/companion/plannedMinutes'
import { parseQuestionList } from '../../src/gates/replies'
import { sanitizeFileName } from '../../src/images/fileNames'
import { weeklyMapMarkdown } from '../../src/knowledge/weeklyMap'
import { reciteHintSpans } from '../../src/recite/hints'
import { reciteLineKinds } from '../../src/recite/lines'
import { nameHomework } from '../../src/register/nameHomework'
import { cleanAskGist } from '../../src/review/gists'
import { autoBoldFigures } from '../../src/rich/boldFigures'
import { withoutLooseEnds } from '../../src/rich/looseEnds'
import { keepFormulas } from '../../src/rich/markdownMath'
import { autoWrapLatex } from '../../src/formulas/math'
import { readOutline } from '../../src/rich/mindmap/readOutline'
import { normalizeOutline, trimDegenerateOutline } from '../../src/rich/outline'
import { withContinuation } from '../../src/rich/continuation'
import { typeset } from '../../src/formulas/typeset'
import { guardBlocks } from '../../src/rich/guardBlocks'
import { splitLectureParagraphs } from '../../src/rich/page/lectureItems'
import { stripBriefStyles } from '../../src/rich/page/modelStyles'
import { markdownToPlain } from '../../src/rich/plainText'
import { formulaText } from '../../src/selection/formulaText'
import { sentenceLength } from '../../src/voice/sentences'
import { newFenceState, stripFencesStreaming } from '../../src/voice/speechFences'
import { toSpeechText } from '../../src/voice/speechText'

/**
 * Models in a loop write one thing until their output limit, and whoever prompts them may ask for it. With effort that
 * grows with the square of the length each of these would take from half a minute to hours instead of a tenth of a second.
 */
const ITEM = { question: '第1题', questionText: '' }
/**
 * Each length must be sixteen times the one before, since GROWTH is chosen for that step: 64 lies
 * between 16, for linear effort, and 256, for square effort. The order matters too, as the loop
 * below compares neighbours and the shorter pair can fail before the longest text is tried.
 */
const LENGTHS = [1_000, 16_000, 256_000]
/** Sixteen times the text takes sixteen times the effort, or 256 times where it grows with the square. */
const GROWTH = 64
/** Below this it is the engine's own work that is measured. */
const LEAST_MS = 5

/**
 * Fixes the second argument, so that rows vary the text alone.
 */
const guard = (text: string) => guardBlocks(text, '-')
/**
 * The renderer given here returns the formula as it came, so the time of a real one is not counted
 * and what remains is the work around it.
 */
const prepare = (text: string) => typeset({ renderToString: (tex) => tex }, text, false)
/**
 * Some effort shows only when a text arrives bit by bit, for instance if the whole text so far
 * were read again with each piece. Both readers keep their state from one piece to the next, so
 * they are made once for each text, outside the loop.
 */
const inPieces = (text: string) => {
  const filter = new ThinkingFilter(() => {})
  const fences = newFenceState()
  // Pieces of four cut across tags and fences: "<think>" arrives as "<thi" and "nk>". The last
  // piece may be shorter, since slice stops at the end of the text.
  for (let at = 0; at < text.length; at += 4) {
    filter.add(text.slice(at, at + 4))
    stripFencesStreaming(fences, text.slice(at, at + 4))
  }
}

/**
 * Both arguments open the same fence and hold the same lines; the first has one more line, "- z".
 * With the row's end of "- y", a long common text is thus followed by a difference at its very
 * end.
 */
const writeOn = (text: string) => withContinuation(`\`\`\`markmap\n${text}\n- z`, `\`\`\`markmap\n${text}`)

/**
 * Empty lists keep the effort a matter of the homework's text alone. The row that passes 'recite'
 * as a third argument uses this too.
 */
const FAMILY = { subjects: [], types: [] }
const nameTask = (text: string) => nameHomework(text, FAMILY)

/**
 * Gives a list of one day, whose map is short and fixed, so only the title grows. Being a list, it
 * also fits flatMap in the row of equal days, where each line of the text becomes a day with the
 * same id and date.
 */
const dayOf = (title: string) => [{ id: 'a', date: '2026-03-02', title, map: '# 甲\n## 乙' }]

// To add a reader, choose a piece that it may have to look at again and again, such as an opening
// sign that is never closed. The end matters as much as the piece: an "x" behind a run of blanks
// keeps the run from reaching the end of the text, so a search for blanks at the end fails after
// each start. Readers that take more than a text are wrapped in a function.
test.each<[name: string, read: (text: string) => unknown, begin: string, again: string, end: string]>([
  ['an open formula while it arrives', withoutLooseEnds, '$', '\\frac{', ''],
  ['stars while they arrive', withoutLooseEnds, '', '*', 'x'],
  ['powers', autoWrapLatex, '', 'x^{a}', ''],
  ['open groups', autoWrapLatex, '', 'frac{', ''],
  ['open brackets', autoWrapLatex, '', '\\(', ''],
  ['equations without end', autoWrapLatex, '', '\\begin{cases}', ''],
  ['blanks in a formula', autoWrapLatex, '$ a', ' ', 'b'],
  ['prices', autoWrapLatex, '', '$ 5 ', ''],
  ['names with blanks', autoWrapLatex, '', 'a_b c ', ''],
  ['marks of lists', guard, '', '- ', 'x'],
  ['blanks behind a mark', guard, '-', ' ', 'x'],
  ['numbers of lists', guard, '', '1', 'x'],
  ['bars in a table', guard, '|a|\n|-|\n', '| |x', ''],
  ['powers of powers', prepare, 'a', '^{a}', ''],
  ['open powers', prepare, 'a', '^{', ''],
  ['words in formulas', prepare, '', '\\text{', ''],
  ['stars in a node', markdownToPlain, '', '*a ', ''],
  ['bold words in a node', markdownToPlain, '', '**a', ''],
  ['waves in a node', markdownToPlain, '', '~~ ', ''],
  ['open tags', escapeLooseSigns, '', '<b>', ''],
  ['bad attributes', escapeLooseSigns, '', '<p a="b";', '>'],
  ['links without end', markdownToPlain, '', '[', ''],
  ['tags without end', markdownToPlain, '', '<', ''],
  ['links read aloud', normalizeForReading, '', '![](', ''],
  ['pictures spoken', toSpeechText, '', '![', ''],
  ['formulas spoken without an end', toSpeechText, '', '\\\\(', ''],
  ['blanks in a spoken formula', toSpeechText, '$$', ' ', '$$'],
  ['gaps spoken', toSpeechText, '', '_ ', ''],
  ['blanks spoken', toSpeechText, '', '\t', 'x'],
  ['figures in bold', autoBoldFigures, '', '1', ''],
  ['blanks among figures', autoBoldFigures, '共', ' ', ''],
  ['sentences in a formula', sentenceLength, '$', 'a;', ''],
  ['headings without end', htmlToMarkdown, '', '<h2', ''],
  ['blanks in styles', stripBriefStyles, 'x', '\t', 'x'],
  ['equal lines of a map', (text) => trimDegenerateOutline(text), '', '- 12345678901\n', ''],
  ['items of an outline', normalizeOutline, '', '- x\n', ''],
  ['steps of an outline', normalizeOutline, '# x\n', '1. x\n  - y\n', ''],
  ['bold titles of an outline', normalizeOutline, '', '**x**\n', ''],
  ['dashes of an outline', normalizeOutline, '', '- ', 'x'],
  ['blanks of an outline', normalizeOutline, '- x', ' ', '\n# y'],
  ['numbers of an outline', normalizeOutline, '', '一、x\n\n', ''],
  [
    'equal days of a week',
    (text) =>
      weeklyMapMarkdown(text.split('\n').slice(0, 300).flatMap(dayOf), { subject: '', from: '', to: '' }),
    '',
    'x\n',
    '',
  ],
  ['marks of handwriting', (text) => extractQuestionStem(text, '第1题'), '1. ', '〔学生手写', ''],
  ['equal numbers', (text) => wrongItemStem({ ...ITEM, asked: '求 1 的值' }, text), '', '1. 2\n', ''],
  ['numbers in a line', (text) => wrongItemStem({ ...ITEM, asked: '求 1' }, text), '', ' (1) ① 一', ''],
  ['notes without end', (text) => extractQuestionStem(text, '第1题(2)'), '1. x（', '[学生手写](', ''],
  ['answers beside blanks', readPaper, '', '____（[学生手写] 五）', ''],
  ['numbers in lines', (text) => extractQuestionStem(text, '第1题(2)'), '一、x\n', '①\n', ''],
  ['quotes in tags', escapeLooseSigns, '', '<p a="\'', '>'],
  ['comments without end', escapeLooseSigns, '', '<!--<script', '>'],
  ['a long number', parseQuestionNumber, '', '1', '空'],
  ['a recitation of digits', (text) => scoreReadAloud(text, text), '', '一1/', ''],
  ['marks between clauses', (text) => reciteHintSpans(text), '', '”。', ''],
  ['lines of a recitation', reciteLineKinds, '', '字 a\n', ''],
  ['a title of dashes', guessReciteSubjectTitle, 'x', '-', 'x'],
  ['a greeting without end', nameTask, '', '各位家长，', ''],
  ['headings without end', nameTask, '', '【作业】\n', ''],
  ['an order to learn digits', (text) => nameHomework(text, FAMILY, 'recite'), '', '1+', ''],
  ['titles without end', nameTask, '', '《', ''],
  [
    'blanks in a title',
    (text) => weeklyMapMarkdown(dayOf(text), { subject: '', from: '', to: '' }),
    'x',
    '\t',
    'x',
  ],
  ['blanks in a file name', sanitizeFileName, 'x', '.', 'x'],
  ['quotation marks', cleanAskGist, 'x', '"', 'x'],
  ['minutes', parsePlannedMinutes, '', '1', '题'],
  ['blanks in a list', parseQuestionList, '```', '\t', 'x'],
  ['formulas without end in a diagnosis', parseLectureDiagnosis, '知识点诊断：知识点=', '$\\frac{', ''],
  ['a diagnosis of tags', parseLectureDiagnosis, '知识点诊断：知识点=', '<a', ''],
  ['errors without end', buildCopyErrorsFromReport, '', '<li<', '</li>'],
  ['blanks in a label', splitLectureParagraphs, '<p>正确答案：5。<b>判定', ' ', 'x</b>判定：对</p>'],
  ['blanks between items', splitLectureParagraphs, '<p>正确答案：5', '\t', 'x 判定：对</p>'],
  ['ends of line', readMapReply, 'x', '\r', 'x'],
  ['blanks before a map', readMapReply, '', '\u3000', 'x'],
  ['empty lines in a verdict', findVerdict, 'x', '\n', 'x'],
  ['empty lines of homework', readPaper, 'x', '\n', 'x'],
  ['rows of a table in homework', readPaper, '', '| a |\n', ''],
  ['ends of line in a recitation', readings, '', '\r', ''],
  ['a word without end', nameTask, '', 'a', ''],
  ['addresses without end', keepFormulas, '', 'http://', ''],
  ['blanks in a selected formula', formulaText, '“', ' ', 'x'],
  ['empty lines spoken', toSpeechText, 'x', '\n', 'x'],
  ['blocks of thoughts', withoutThinking, '', '<think></think>', ''],
  ['blanks that arrive in pieces', inPieces, '', '\n', ''],
  ['a title that arrives in pieces', inPieces, '``` ', '字 ', ''],
  ['tags among figures', autoBoldFigures, '解：', '<p>', ''],
  ['a map that is written on', writeOn, '', '- x\n', '- y'],
  ['formulas in a line', keepFormulas, '', '$x$', ''],
  ['empty lines before a map', parseMergeOutput, '# a\n', '\n', '- x\n'],
  ['blanks in the line of a map', readOutline, '# a\n- b\n', ' ', '。'],
  ['digits in a list', reciteLineKinds, '1+1=2\n', '1', ''],
  ['blanks in a question', parseQuestionList, '1. 甲', ' ', '乙？\n2. 丙？'],
  ['blanks in a heading', readReportPage, '<h2', ' ', '>第1题</h2><p>判定：错</p>'],
  ['names of points', toSpeechText, '', '’Z', ''],
  ['formulas spoken', toSpeechText, '', '$x', ''],
])('%s take no more than linear time', (_, read, begin, again, end) => {
  // Other programs take time from the clock, but not from what this process has used.
  const effort = (length: number, more: number) => {
    // The count of pieces may be a fraction, which repeat cuts off. For "\frac{" with its 6
    // characters, a length of 1,000 and one more, 167.67 becomes 167 pieces, or 1,002 characters.
    // So lengths are approximate, and the extra pieces make the text of each attempt a different
    // one, which a remembered result can't answer.
    const text = begin + again.repeat(length / again.length + more) + end
    const since = process.cpuUsage()
    read(text)
    // Given the earlier reading, cpuUsage returns the difference, in microseconds. User and system
    // time both count, so 3,000 and 2,000 become 5 milliseconds.
    const { user, system } = process.cpuUsage(since)
    return (user + system) / 1000
  }
  // The index counts from the shortened list, so LENGTHS[i] is the length before this one: 16,000
  // is compared with 1,000, then 256,000 with 16,000.
  for (const [i, length] of LENGTHS.slice(1).entries()) {
    // Without the floor a tiny first time would make any growth look huge: 0.2 ms and 100 ms would
    // give 500, but 100 divided by 5 gives 20. The second pair catches what the floor hides in the
    // first: with square effort 1 ms becomes 256 ms, which passes as 51, and then more than 65
    // seconds, which is 256 times as much.
    const growth = (more: number) => effort(length, more) / Math.max(effort(LENGTHS[i]!, more), LEAST_MS)
    // Cleaning up memory may fall into one measurement, not into three. Some readers keep what they read last.
    const measured = [1, 2, 3].find((more) => growth(more) < GROWTH)
    // find stops at the first attempt below the limit and gives undefined when all three are above
    // it. Growths of 70 and then 18 pass with the second attempt; 256 three times fails.
    expect(
      measured,
      `${length} characters take far more than sixteen times as long as ${LENGTHS[i]}`,
    ).toBeDefined()
  }
})
