/*
 * Puts the readers of model replies through three trials. In the first, the kind of a reply picks
 * the changes that may be made to its form, each of these is combined with each thing a model may
 * put around it, and the result is compared with that of the plain reply. The second cuts JSON
 * replies short, and the third sends ordinary words that resemble a model's chatter or markup
 * through three readers. The first two compare results as text by way of seenBy, which also turns
 * a thrown error into a result.
 */
import { expect, test } from 'vitest'
import { parseMergeOutput } from '../../common/knowledge/knowledgeCore'
import { stripBlocks } from '../../common/lecture/html'
import { parseLectureNav } from '../../common/lecture/report'
import { findHtml } from '../../common/replies/blocks'
import { withoutThinking } from '../../common/replies/thinking'
import { readMapReply } from '../../main/analysis/reply'
import { readReportPage } from '../../main/analysis/reportPage'
import { transcriptIn } from '../../main/analysis/transcripts'
import { parseTutorScript } from '../../main/analysis/tutorScript'
import { buildCopyErrorsFromReport } from '../../common/lecture/copyErrors'
import { buildWrongFromReport } from '../../main/analysis/wrongFromReport'
import { progressIn } from '../../main/companion/progress'
import { readJudgement, readMark } from '../../main/gates/quizMark'
import { readReview } from '../../main/marking/reviewReply'
import { SAMPLE_REPLIES } from '../../main/prompts/samples'
import { parseReciteAiEdit } from '../../main/recite/draftReply'
import { parseReciteCores } from '../../main/recite/reciteCores'
import { parseClassifiedGroups } from '../../main/analysis/groups'
import { parseAssignmentFields } from '../../main/register/spoken'
import { parseQuestionList, parseReciteEvaluation } from '../../src/gates/replies'
import { judgementIn, parseOralQuestions, parseWrittenQuestions } from '../../src/wrongbook/check/questions'
import { parseDrillGroups } from '../../src/wrongbook/master/drill'

/**
 * Every reader of a model's reply gets the reply that its prompt demands, dressed up in the ways of models. Whatever
 * doesn't change the meaning doesn't change what is read; and a reply that breaks off is never half an answer.
 */

type Kind = 'json' | 'html' | 'outline' | 'text' | 'labels' | 'verdict' | 'phrase'

/**
 * The exclamation mark quiets the type check only: an id that SAMPLE_REPLIES lacks gives undefined
 * at run time, so the ids used below must be among its keys.
 */
const sample = (id: string) => SAMPLE_REPLIES[id]!
/**
 * These replies are objects and become JSON in written. String.raw keeps the backslashes of
 * formulas single here, and JSON.stringify then doubles them, as correct JSON needs. Between them
 * they hold numbers, booleans, nested lists and a line break, so that the changes to such values
 * have something to change.
 */
const OWN = {
  review: {
    solve: String.raw`$\frac{1}{2}+\frac{1}{3}=\frac{5}{6}$`,
    blocks: [
      { i: 0, correct: true, reason: '结果一致', wrongAt: '', whyWrong: '' },
      { i: 1, correct: false, reason: '应该是 5/6', wrongAt: '第二步', whyWrong: '分子、分母各自相加' },
    ],
  },
  questions: {
    questions: [
      { no: 1, part: 'basic', q: String.raw`计算 $3\times 4$。`, point: '乘法', hint: '背口诀' },
      { no: 2, part: 'similar', q: String.raw`若 $\tan A=1$，求 A。`, point: '三角函数', hint: '特殊角' },
    ],
  },
  drill: {
    groups: [
      {
        title: '先练一步',
        level: '基础',
        items: [
          { no: 1, type: 'choice', stem: '哪个大？', options: ['A. 1', 'B. 2'], answer: 'B', hint: '比一比' },
          { no: 2, type: 'judge', stem: String.raw`$\frac{1}{3}$ 是整数。`, answer: '错误', hint: '看定义' },
        ],
      },
      { title: '回到原题', level: '提高', items: [{ no: 3, type: 'solve', stem: '解', answer: '一\n二' }] },
    ],
  },
}

/**
 * When no page is found both parts still run, on an empty text. The time of creation is
 * overwritten with 0, as two readings of one reply would otherwise differ by the moment they were
 * made.
 */
const reportOf = (reply: string) => {
  const { html = '' } = readReportPage(reply) ?? {}
  const wrong = buildWrongFromReport(html, { id: 'a', subject: '数学', date: '' })
  return [parseLectureNav(html), wrong.map((item) => ({ ...item, createdAt: 0 }))]
}
const pageOf = (reply: string) => {
  const { html = '' } = readReportPage(reply) ?? {}
  return [buildCopyErrorsFromReport(html), stripBlocks(html)]
}

/**
 * The kind decides which changes of INSIDE a reply goes through, and the name appears in the
 * test's title. Further arguments of a reader are fixed here and belong to the reply beside them:
 * OWN.review judges two answers, so readReview is told 2.
 */
const READERS: [name: string, kind: Kind, reply: string | object, read: (reply: string) => unknown][] = [
  ['photos', 'json', sample('assignment.classify'), (reply) => parseClassifiedGroups(reply, 4).groups],
  ['a spoken homework', 'json', sample('assignment.voiceParse'), (reply) => parseAssignmentFields(reply, '')],
  [
    'a lecture',
    'json',
    sample('assignment.tutor'),
    (reply) => parseTutorScript(reply, 'map', 'fast', 5).segments,
  ],
  ['core words', 'json', sample('recite.cores'), (reply) => parseReciteCores(reply, 2)],
  ['a draft', 'json', sample('recite.aiEdit'), (reply) => parseReciteAiEdit(reply, '旧稿', '')],
  ['a second look', 'json', OWN.review, (reply) => readReview(reply, 2)],
  ['the quiz', 'json', sample('quiz.ask'), (reply) => parseQuestionList(readMark(reply).text)],
  ['exercises', 'json', OWN.drill, parseDrillGroups],
  ['an oral check', 'json', OWN.questions, parseOralQuestions],
  ['a written check', 'json', OWN.questions, parseWrittenQuestions],
  ['a report', 'html', sample('assignment.lecturePage'), reportOf],
  ['a copied page', 'html', sample('assignment.checkCopy'), pageOf],
  [
    'a knowledge list',
    'html',
    sample('assignment.previewBrief'),
    (reply) => stripBlocks(findHtml(reply)?.html ?? ''),
  ],
  ['a map', 'outline', sample('assignment.map'), readMapReply],
  ['a merged map', 'outline', sample('kb.merge'), parseMergeOutput],
  ['a photo', 'text', sample('assignment.transcribe'), transcriptIn],
  ['a text to recite', 'text', sample('assignment.transcribeRecite'), transcriptIn],
  ['a comment', 'text', '说到了三个特点。\n还漏了心情。', (reply) => readMark(reply).text],
  ['a recitation', 'labels', sample('quiz.recite'), parseReciteEvaluation],
  ['an answer of the quiz', 'verdict', sample('quiz.judge'), readJudgement],
  ['a formula in it', 'verdict', String.raw`[错] 应该是 $x_1>\frac{1}{2}$，想想 $a*b$。`, readJudgement],
  ['an answer of a check', 'verdict', '不合格\n先找 $2$ 和 $3$ 的公倍数。', judgementIn],
  ['the progress', 'phrase', '第12题', progressIn],
]

const FENCE = '```'
/**
 * Without the m flag the two patterns match only at the very beginning and the very end, so fences
 * inside the text stay. A text without fences comes back as it was.
 */
const bare = (text: string) => text.replace(/^```\w*\n|\n```$/g, '')
/**
 * Takes off an existing fence first, or the new one would stand around the old. An empty tag gives
 * a fence without a name.
 */
const fenced = (tag: string) => (text: string) => `${FENCE}${tag}\n${bare(text)}\n${FENCE}`

/**
 * Spread in front of the other changes, this lets each of them also be tried alone, and the pair
 * of two nothings is the plain reply itself.
 */
const NOTHING = { nothing: (text: string) => text }
/**
 * These are applied last, to the text with its fences and whatever INSIDE did to it. Some have
 * nothing to work on in certain replies: compact JSON has no line ends to replace.
 */
const AROUND: Record<string, (text: string) => string> = {
  'a preamble': (text) => `好的，以下是结果：\n\n${text}`,
  'agreement and an offer': (text) => `当然可以！\n\n${text}\n\n希望对你有帮助！如果还有问题，随时告诉我。`,
  'an offer': (text) => `${text}\n\n需要我帮你检查一遍吗？`,
  // The thought contains a verdict and a small JSON object on purpose: a reader that took either
  // for the answer would give a different result.
  thoughts: (text) => `<think>不合格？{"a":1}</think>\n\n${text}`,
  'thoughts without their beginning': (text) => `不合格？\n</think>\n\n${text}`,
  'Windows line ends': (text) => text.replaceAll('\n', '\r\n'),
  'unseen signs': (text) => `\ufeff${text.replace(/^|(?<=[：:，])/gm, '\u200b')}`,
  'hard blanks': (text) => text.replaceAll(' ', '\u00a0'),
  'blank lines': (text) => text.replaceAll('\n', '\n\n'),
  // Four blanks before a line mean code in Markdown, and here the fences themselves are moved in
  // as well.
  indentation: (text) => text.replace(/^/gm, '    '),
}

/**
 * Walks through lists and objects and offers each entry of an object to change, with its name.
 * Elements of a list have no name and are not offered themselves, so a text in a list of options
 * stays as it is, while the entries of objects in the list are reached.
 */
const mapped = (value: unknown, change: (key: string, value: unknown) => [string, unknown]): unknown =>
  Array.isArray(value)
    ? value.map((one) => mapped(one, change))
    : typeof value === 'object' && value
      ? Object.fromEntries(
          Object.entries(value).map(([key, one]) => {
            const [name, changed] = change(key, one)
            // The walk goes on in the changed value, not in the old one. When a list has become an
            // object with the names 1 and 2, its elements are still visited and changed in their
            // turn.
            return [name, mapped(changed, change)]
          }),
        )
      : value
/**
 * Reads the sample, changes the value and writes it without fence or blanks. A sample that isn't
 * valid JSON throws here, before seenBy could take the error for a result, so the test fails
 * openly.
 */
const json = (change: (value: unknown) => unknown) => (text: string) =>
  JSON.stringify(change(JSON.parse(bare(text))))
/**
 * The changes that search for signs such as "," between quotes rely on this form, in which no
 * blank stands between the tokens.
 */
const compact = json((value) => value)
/**
 * The pattern takes a whole JSON string and steps over escaped signs, so an escaped quote doesn't
 * end it. The content keeps its escapes: {"no":1} becomes {“no”:1} with curly quotes.
 */
const quoted = (open: string, close: string) => (text: string) =>
  compact(text).replace(/"((?:[^"\\]|\\.)*)"/g, `${open}$1${close}`)
/**
 * The colon is part of what is replaced, so put must supply whatever shall stand between label and
 * text. The count starts at 0 for each reply, hence the i + 1 where labels are numbered.
 */
const labelled = (put: (label: string, i: number) => string) => (text: string) => {
  let count = 0
  return text.replace(/(匹配度评价|背诵内容评价)：/g, (_, label: string) => put(label, count++))
}
/**
 * Only a verdict at the very beginning is dressed up; the same words further on are part of the
 * explanation.
 */
const judged = (put: (verdict: string) => string) => (text: string) => text.replace(/^\[错\]|^不合格/, put)

/**
 * A reader must take one of the two copies: joining them would give a list of double length, and
 * so another result.
 */
const twice = (text: string) => `${text}\n\n检查无误，最终结果如下：\n\n${text}`

/**
 * Typed by Kind, so that a new kind can't be forgotten here. A change may alter the form but not
 * the meaning. Trailing commas, for example, are put only behind a text, an object or a list:
 * {"a":"b"} becomes {"a":"b",}, while a number before the bracket gets none.
 */
const INSIDE: Record<Kind, Record<string, (text: string) => string>> = {
  json: {
    'no fence': bare,
    'a fence': fenced('json'),
    'a fence of another kind': (text) => `~~~ JSON\n${bare(text)}\n~~~`,
    'an object around it': json((result) => ({ result })),
    'a status': json((data) => ({ code: 0, message: 'success', data })),
    'a list around it': json((value) => [value]),
    'a remark': json((value) => ({ thought: '先看，再判断。', ...(value as object) })),
    'capital names': json((value) =>
      mapped(value, (key, one) => [key.charAt(0).toUpperCase() + key.slice(1), one]),
    ),
    names_with_lines: json((value) =>
      mapped(value, (key, one) => [key.replace(/[A-Z]/g, (sign) => `_${sign.toLowerCase()}`), one]),
    ),
    'words for yes and no': json((value) =>
      mapped(value, (key, one) => [key, typeof one === 'boolean' ? (one ? '是' : '否') : one]),
    ),
    'numbers as texts': json((value) =>
      mapped(value, (key, one) => [key, typeof one === 'number' ? String(one) : one]),
    ),
    'objects by number': json((value) =>
      mapped(value, (key, one) => [
        key,
        Array.isArray(one) && typeof one[0] === 'object'
          ? Object.fromEntries(one.map((element, i) => [i + 1, element]))
          : one,
      ]),
    ),
    'trailing commas': (text) => compact(text).replace(/(?<=["}\]])([}\]])/g, ',$1'),
    // A text as pattern replaces the first brace only. The line break behind the first remark is
    // needed, as the rest of the compact JSON would otherwise belong to that remark.
    comments: (text) => compact(text).replace('{', '{ // 说明\n/* 说明 */ '),
    'single quotes': quoted("'", "'"),
    'curly quotes': quoted('“', '”'),
    'names without quotes': (text) => compact(text).replace(/"(\w+)":/g, '$1:'),
    'full-width signs': (text) => compact(text).replaceAll('":', '"：').replaceAll('","', '"，"'),
    'single backslashes': (text) => compact(text).replaceAll('\\\\', '\\'),
    'open line breaks': (text) => compact(text).replaceAll('\\n', '\n'),
    'no last bracket': (text) => fenced('json')(bare(text).trimEnd().slice(0, -1)),
    'escapes written twice': (text) =>
      compact(text).replace(/\\[n\\]/g, (mark) => mark.replaceAll('\\', '\\\\')),
    'the same twice': twice,
    'no commas': (text) => JSON.stringify(JSON.parse(bare(text)), null, 2).replace(/,$/gm, ''),
  },
  html: {
    'no fence': bare,
    'a fence without a tag': fenced(''),
    'a block for each heading': (text) =>
      bare(text)
        .split(/(?=<h2)/)
        .map(fenced('html'))
        .join('\n\n'),
    'the same twice': twice,
    'no line breaks': (text) => fenced('html')(bare(text).replace(/\n\s*/g, '')),
    'a page around it': (text) =>
      fenced('html')(`<!DOCTYPE html><html><body>\n${bare(text)}\n</body></html>`),
    'capital tags': (text) => text.replace(/<\/?\w+/g, (tag) => tag.toUpperCase()),
    'Markdown in it': (text) => text.replace(/<\/?strong>/g, '**'),
    'the colon in bold': (text) => text.replaceAll('</strong>：', '：</strong>'),
    'single quotes': (text) => text.replace(/="([^"]*)"/g, "='$1'"),
  },
  outline: {
    'another tag': (text) => text.replace('markmap', 'markdown'),
    'no fence': (text) => text.replace(/```\w*\n?/g, ''),
    'other bullets': (text) => text.replace(/^(\s*)- /gm, '$1• '),
    'the same twice': twice,
    'marked titles': (text) => text.replace(/^(第.块：.*)$/gm, '📌 **$1**'),
    // The settings must come directly behind the line with the tag, inside the fence. A reply
    // without that line goes through unchanged.
    settings: (text) => text.replace('markmap\n', 'markmap\n---\nmarkmap:\n  maxWidth: 300\n---\n'),
  },
  text: {
    'a fence': fenced('text'),
    'another fence': (text) => `~~~\n${text}\n~~~`,
  },
  labels: {
    'bold labels': labelled((label) => `**${label}**：`),
    'bold colons': labelled((label) => `**${label}：**`),
    brackets: labelled((label) => `【${label}】`),
    headings: labelled((label) => `## ${label}\n`),
    numbers: labelled((label, i) => `${i + 1}. ${label}：`),
  },
  verdict: {
    'bold words': judged((verdict) => `**${verdict}**`),
    'a full stop': judged((verdict) => `${verdict}。`),
    'a sign': judged((verdict) => `❌ ${verdict}`),
    'a fence': fenced('text'),
  },
  phrase: {
    'a full stop': (text) => `${text}。`,
    'full-width digits': (text) => text.replace('12', '１２'),
    'a sentence': (text) => `学生做到了**${text}**。`,
  },
}

const written = (reply: string | object) => (typeof reply === 'string' ? reply : JSON.stringify(reply))
/** Blanks don't count. */
function seenBy(read: (reply: string) => unknown, reply: string): string {
  try {
    // Blanks are removed both as signs and as the escapes that JSON.stringify makes of them. A
    // zero-width space is not among them, so one that a reader leaves in its result still counts
    // as a difference.
    return JSON.stringify(read(withoutThinking(reply))).replace(/\\[nrt]|\s/g, '')
  } catch (error) {
    // An error is a result like others, equal only to the same message. A reader that returns
    // undefined ends here too, since JSON.stringify then gives no text to call replace on.
    return String(error)
  }
}

test.each(READERS)('%s reads the same in every dress', (_name, kind, given, read) => {
  const reply = written(given)
  const plain = seenBy(read, reply)
  // Collects the names of the pairs that differ instead of stopping at the first, so one run shows
  // them all. For a phrase these are 4 changes times 11 surroundings, or 44 readings.
  const wrong = Object.entries({ ...NOTHING, ...INSIDE[kind] }).flatMap(([inside, change]) =>
    Object.entries({ ...NOTHING, ...AROUND }).flatMap(([around, wrap]) =>
      seenBy(read, wrap(change(reply))) === plain ? [] : `${inside}, with ${around}`,
    ),
  )
  expect(wrong).toEqual([])
})

/** What was judged so far is kept of this one; callers know by the service's word that it broke off. */
const KEPT = 'a second look'
const JSON_READERS = READERS.filter(([name, kind]) => kind === 'json' && name !== KEPT)
test.each(JSON_READERS)('nothing is read of %s that broke off', (_name, _kind, given, read) => {
  const reply = written(given)
  // A cut reply may give one of two results: that of the whole reply, when only something
  // dispensable is lost, or that of a refusal, which holds no answer.
  const answers = [seenBy(read, reply), seenBy(read, '抱歉，我无法完成')]
  // If both results were the same, the reader would have found nothing in the whole reply either,
  // and the cuts below would prove nothing.
  expect(answers[0]).not.toBe(answers[1])
  // Cuts after each tenth, from one to nine; slice drops the fraction, so three tenths of 95
  // characters are 28.
  for (let tenth = 1; tenth < 10; tenth++)
    expect(answers).toContain(seenBy(read, reply.slice(0, (reply.length * tenth) / 10)))
})

// Each text resembles something that readers may remove: a greeting, a preamble, an offer of help,
// a refusal, a tag or JSON. %j shows it in the title with its line breaks escaped.
test.each([
  '好的，妈妈！\n我这就去。',
  '"Good morning!"',
  '{"name": "小明"}',
  '{"introduction": "My name is Li Ming and I am twelve."}',
  '写出标签 <b> 的作用：<p>你好</p>',
  '> 3 的数有哪些？',
  '**重点**\n春天来了。',
  '以下是小明的日记：\n今天下雨。',
  '识别：下列哪些是哺乳动物？',
  '我帮妈妈看图片：有花有草。',
  'Here is the content of the letter:\nDear Tom,',
  '亲爱的小明：\n你好！\n\n希望这些建议对你有帮助。',
  '亲爱的小明：\n你好！\n\n如果你有什么困难，随时告诉我。',
  '抱歉，我不能参加你的生日会。\n李华',
  '照片看不清的时候，应该怎么办？',
  '无法完成的作业，应当说明原因。',
  '&lt;p&gt; 是段落标签',
  '| 月份 | 降水 |\n|---|---|\n| 1 | 20 |',
])('the words %j of a book or a pupil stay as they are', (text) => {
  // Here blanks count, unlike in seenBy: toBe wants the text sign for sign.
  expect(transcriptIn(withoutThinking(text))).toBe(text)
  expect(parseReciteAiEdit(JSON.stringify({ text }), '旧稿', '').text).toBe(text)
  // In JSON the same words arrive with quotes and line breaks escaped. When no question is read,
  // the result is undefined and the comparison fails.
  expect(parseOralQuestions(JSON.stringify({ questions: [{ q: text }] }))[0]?.q).toBe(text)
})
