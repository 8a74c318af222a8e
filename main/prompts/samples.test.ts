import { describe, expect, test } from 'vitest'
import {
  LECTURE_ITEM_LABELS,
  lectureWrongSections,
  parseLectureSections,
  pickLectureItem,
} from '../../common/lecture/report'
import { applyLectureVerification } from '../../common/lecture/verify'
import { holdsHtml } from '../../common/replies/blocks'
import { escapeLooseSigns } from '../../common/text/looseSigns'
import { extractFenced, readMapReply, trimTailRepetition } from '../analysis/reply'
import { numberTutorHeadings, parseTutorScript } from '../analysis/tutorScript'
import { buildCopyErrorsFromReport } from '../../common/lecture/copyErrors'
import { buildWrongFromReport } from '../analysis/wrongFromReport'
import { parseReciteAiEdit } from '../recite/draftReply'
import { readMark } from '../gates/quizMark'
import { parseClassifiedGroups } from '../analysis/groups'
import { parseReciteCores } from '../recite/reciteCores'
import { parseAssignmentFields } from '../register/spoken'
import { PROMPT_DEFS, type PromptId } from './catalog'
import { resolvePromptFrom } from './override'
import { SAMPLE_REPLIES } from './samples'
import { RECITE_CORES_INPUT } from './samples/recite'
import { WEEKLY_BRIEF_REPLY } from './samples/report'

const prompt = (id: PromptId) => resolvePromptFrom({}, id)
const reply = (id: string) => SAMPLE_REPLIES[id] ?? ''
/** JSON replies are asked for bare, although most readers would repair more. */
const json = (id: string) => JSON.parse(reply(id)) as never
/** The block that the program takes out of a reply, which must hold nothing else. */
const block = (id: string, language: string) => {
  expect(reply(id).startsWith('```') && reply(id).endsWith('```'), id).toBe(true)
  const text = extractFenced(reply(id), language)
  expect(text, id).not.toBeNull()
  return text!
}
/** The example of a prompt, which is none of the samples: a reply that repeats it is no result. */
const shownIn = (id: PromptId, language: string) => extractFenced(prompt(id), language)!
const all = (text: string, pattern: RegExp) => [...text.matchAll(pattern)].map((match) => match[1] ?? '')

test('every format that the program reads has a sample reply', () => {
  const retired = ['assignment.mapDetailed', 'assignment.previewDetailed', 'assignment.lecture']
  const read = PROMPT_DEFS.filter(({ formatContract }) => formatContract).map(({ id }) =>
    id.replace(/^(assignment\.lecturePage)\..*/, '$1'),
  )
  expect(read.filter((id) => !retired.includes(id) && !SAMPLE_REPLIES[id])).toEqual([])
})

test('no page that is written as demanded has a loose sign', () => {
  for (const [id, page] of Object.entries(SAMPLE_REPLIES))
    if (holdsHtml(page)) expect(escapeLooseSigns(page), id).toBe(page)
})

describe('registration', () => {
  test('a classification gives its groups unchanged and forgets no photo', () => {
    const { assignments } = json('assignment.classify') as { assignments: object[] }
    expect(parseClassifiedGroups(reply('assignment.classify'), 4)).toEqual({
      groups: assignments,
      missing: [],
      parseOk: true,
    })
  })

  test('a spoken sentence fills the form unchanged', () => {
    expect(parseAssignmentFields(reply('assignment.voiceParse'), '')).toEqual(json('assignment.voiceParse'))
  })

  test('a transcript is not taken for a loop', () => {
    for (const id of ['assignment.transcribe', 'assignment.transcribeRecite'])
      expect(trimTailRepetition(reply(id)).dropped, id).toBe(0)
  })
})

describe('knowledge', () => {
  const outline = /^- .+(\n {2}- .+(\n {4}- .+)+)+$/

  test('the map splits into summary and outline, and the prompt shows the same outline form', () => {
    const board = readMapReply(reply('assignment.map'))
    expect(board.summary).toMatch(/^这份作业.+。$/)
    expect(board.knowledgeMap).toMatch(outline)
    expect(readMapReply(prompt('assignment.map')).knowledgeMap).toMatch(outline)
  })

  test('the list has the form that the prompt shows, and points of the demanded length', () => {
    const item =
      '\\s*<li><strong>[^<：:]{2,12}</strong> [^<]+。(<span class="kb-exam">[^<]+</span>)?(<span class="kb-trap">[^<]+</span>)?</li>'
    const form = new RegExp(`^<h2>作业概述</h2>\\n<p>[^<]+</p>\\n<h2>相关知识</h2>\\n<ul>(${item})+\\n</ul>$`)
    const list = block('assignment.previewBrief', 'html')
    expect(list).toMatch(form)
    expect(extractFenced(prompt('assignment.previewBrief'), 'html')).toMatch(form)
    for (const phrase of all(list, /<span class="kb-\w+">([^<]+)/g))
      expect(phrase.length >= 10 && phrase.length <= 30, phrase).toBe(true)
  })

  test('a merged map has headings for the centre and the blocks', () => {
    const map = block('kb.merge', 'markmap')
    expect(all(map, /^(#+) /gm)).toEqual(['#', '##', '##'])
    expect(all(shownIn('kb.merge', 'markmap'), /^(#+) /gm)).toEqual(['#', '##', '##'])
  })
})

describe('the practice workbench', () => {
  const shown = (id: PromptId, section: string) => prompt(id).slice(prompt(id).indexOf(`id="${section}"`))
  const flash = (text: string) => {
    const cards =
      /<div class="fc-card">\s*<div class="fc-front">([^<]{1,20})<\/div>\s*<div class="fc-back">[^<]+<\/div>\s*<\/div>/g
    expect(all(text, cards)).toHaveLength(text.split('"fc-card"').length - 1)
    return all(text, cards).length
  }
  const cloze = (text: string) => {
    const masks = all(text, /<span class="mask" data-answer="([^"<]{2,12})"><\/span>/g)
    expect(masks).toHaveLength(text.split('"mask"').length - 1)
    return masks.length
  }
  const quiz = (text: string) => {
    const questions = text.split('<div class="q" ').slice(1)
    for (const question of questions) {
      const [, type, answer = ''] =
        /^data-type="(choice|fill|short)" data-answer="([^"]+)">/.exec(question) ?? []
      const stem = all(question, /<p class="q-text">([^<]+)<\/p>/g)[0] ?? ''
      const blanks = stem.split('____').length - 1
      expect(question, stem).toContain('<div class="q-explain">')
      if (type === 'choice') expect(all(question, /<label>([^<]+)/g), stem).toContain(answer)
      else expect(answer.length, stem).toBeLessThanOrEqual(12)
      if (type === 'fill') expect(blanks, stem).toBeGreaterThan(0)
      if (blanks > 1) expect(answer.split('|'), stem).toHaveLength(blanks)
    }
    return questions.length
  }

  test.each([
    ['Flash', 'flashcards', flash, 12],
    ['Cloze', 'cloze', cloze, 15],
    ['Quiz', 'quiz', quiz, 15],
  ] as const)(
    '%s: the sample and the example in the prompt hold to its structure',
    (name, section, size, least) => {
      const id = `assignment.practice${name}` as const
      const page = block(id, 'html')
      expect(page).toMatch(
        /^<!-- 覆盖清单：1）.+ -->\n<h1 class="pw-title">.+边学边练工作台<\/h1>\n<section class="pw-sec" id="/,
      )
      expect(page).toContain(`id="${section}"`)
      expect(page).not.toMatch(/<(html|head|body|style|script|input)|如图|下图|图中/)
      expect(size(page)).toBeGreaterThanOrEqual(least)
      expect(size(shown(id, section))).toBeGreaterThan(1)
    },
  )
})

describe('the lecture report', () => {
  const report = block('assignment.lecturePage', 'html')
  const sections = parseLectureSections(report)
  const items = (body: string) => LECTURE_ITEM_LABELS.filter((label) => pickLectureItem(body, label))

  test('is read question by question, and every item can be cut out', () => {
    expect(sections.map(({ label, verdict }) => [label, verdict])).toEqual([
      ['第1题', 'ok'],
      ['第2题', 'bad'],
      ['第3题', 'blank'],
    ])
    const seven = ['这道题在问什么', '解题思路', '你的作答', '正确答案', '判定', '可能的原因', '知识点诊断']
    expect(sections.map(({ body }) => items(body))).toEqual([['解题思路', '正确答案'], seven, seven])
    expect(pickLectureItem(sections[1]!.body, '正确答案')).toBe('约 9.2 cm')
  })

  test('has the same items in the example of the prompt, which bears out its verdicts as well', () => {
    const example = shownIn('assignment.lecturePage', 'html')
    const shown = parseLectureSections(example)
    expect(shown.map(({ verdict }) => verdict)).toEqual(sections.map(({ verdict }) => verdict))
    expect(shown.map(({ body }) => items(body))).toEqual(sections.map(({ body }) => items(body)))
    expect(applyLectureVerification(example)).toEqual({ html: example, downgraded: 0 })
    expect(escapeLooseSigns(example)).toBe(example)
  })

  test('bears out its own verdicts and fills the wrong-item book', () => {
    expect(applyLectureVerification(report)).toEqual({ html: report, downgraded: 0 })
    const wrong = buildWrongFromReport(report, { id: 'a', subject: '数学', date: '2026-09-22' })
    expect(wrong.map(({ studentAnswer }) => studentAnswer)).toEqual([
      expect.stringMatching(/答 6\.3 cm$/),
      '〔未作答〕',
    ])
    expect(wrong.map(({ reason }) => reason)).toEqual([
      expect.stringMatching(/^概念混淆。.+斜边。$/),
      expect.stringMatching(/^可能忘了.+前一种。$/),
    ])
    expect(wrong.map(({ diagnosis }) => diagnosis)).toEqual([
      {
        kp: ['勾股定理', '平方根估算'],
        combo: '勾股定理＋平方根估算',
        step: '没先判断哪条边是斜边',
        cause: '直径与半径的关系没分清',
        ver: 1,
      },
      {
        kp: ['无理数的定义', '算术平方根'],
        combo: '无理数的定义＋算术平方根',
        step: '逐个判断哪些数是无理数',
        cause: '',
        ver: 1,
      },
    ])
  })

  test('a whole-page check opens no question, and lists copy errors at its end', () => {
    for (const name of ['Copy', 'Essay', 'Generic'] as const) {
      const id = `assignment.check${name}` as const
      const headings = (html: string | null) => all(html ?? '', /<h[23]>([^<]+)/g)
      expect(parseLectureSections(block(id, 'html'))).toEqual([])
      expect(headings(block(id, 'html')), id).toEqual(headings(extractFenced(prompt(id), 'html')))
    }
    const check = block('assignment.checkCopy', 'html')
    expect(check).toMatch(/<ul data-copy-errors>(\s*<li data-err>[^<]+<\/li>)+\s*<\/ul>$/)
    expect(buildCopyErrorsFromReport(check)).toEqual([
      '「鹅」写成「我鸟」（错别字）',
      '「红掌拨清波」写成「红掌拨波」（漏项）',
    ])
  })
})

test('lecture scripts open with the overview and name places that their material has', () => {
  const segments = (id: string) => {
    expect(JSON.parse(block(id, 'json'))).toHaveProperty('segments')
    return parseTutorScript(reply(id), 'map', 'fast', 5).segments
  }
  const script = segments('assignment.tutor')
  const headings = script.map(({ heading }) => heading)
  numberTutorHeadings(script)
  expect(script.map(({ heading }) => heading)).toEqual(headings)
  const [overview, ...rest] = script
  const [wrongOverview, ...wrong] = segments('assignment.tutorWrong')
  expect([overview?.heading, overview?.node, wrongOverview?.heading]).toEqual(['概述', '', '概述'])
  for (const { node } of rest) expect(reply('assignment.map')).toContain(`- ${node}\n`)
  expect(wrong.map(({ heading }) => heading)).toEqual(
    lectureWrongSections(reply('assignment.lecturePage')).map(({ heading }) => heading),
  )
  const shown = (['assignment.tutor', 'assignment.tutorWrong'] as const).flatMap((id) =>
    parseTutorScript(shownIn(id, 'json'), 'map', 'fast', 5).segments.slice(1),
  )
  for (const { text } of [...rest, ...wrong, ...shown]) {
    expect(text).not.toMatch(/[$\\]/)
    expect(text.length >= 60 && text.length <= 200, text).toBe(true)
  }
})

test('recitation: one word for each clause, and a whole new draft', () => {
  const paragraphs = parseReciteCores(reply('recite.cores'), RECITE_CORES_INPUT.length)
  const clauses = RECITE_CORES_INPUT.map((text) => text.split(/(?<=[，,；;。！？!?…])|\n/).filter(Boolean))
  expect(paragraphs.map(({ length }) => length)).toEqual(clauses.map(({ length }) => length))
  paragraphs.forEach((words, i) => words.forEach((word, k) => expect(clauses[i]![k]).toContain(word)))
  expect(parseReciteAiEdit(reply('recite.aiEdit'), '旧稿', '背静夜思')).toEqual({
    text: '静夜思\n[唐] 李白\n床前明月光，\n疑是地上霜。\n举头望明月，\n低头思故乡。',
    reply: '《静夜思》写好了，你先读一遍。',
  })
})

test('the completion quiz and the progress photo answer in their fixed forms', () => {
  expect(reply('quiz.recite')).toMatch(/^匹配度评价：.+\n背诵内容评价：.+$/)
  expect((json('quiz.ask') as { questions: string[] }).questions).toHaveLength(4)
  expect(readMark(reply('quiz.judge'))).toEqual({
    mark: 'wrong',
    text: '正确答案是「低头思故乡」，记住「举头」和「低头」是一对。',
  })
  for (const id of ['quiz.recite', 'quiz.ask'])
    expect(readMark(reply(id)), id).toEqual({ mark: '', text: reply(id) })
  expect(reply('companion.progress')).toMatch(/^第\d+题$/)
})

test('charts for parents scale and load nothing; the weekly brief is plain text', () => {
  for (const text of [reply('report.analyst'), prompt('report.analyst')]) {
    const chart = extractFenced(text, 'html') ?? ''
    expect(chart).toMatch(/^<svg viewBox="[\d ]+" width="100%"/)
    expect(chart).not.toMatch(/https?:|<script|<text(?![^>]*font-size)/)
  }
  const paragraphs = WEEKLY_BRIEF_REPLY.split('\n\n')
  expect(paragraphs.length >= 3 && paragraphs.length <= 5).toBe(true)
  expect(WEEKLY_BRIEF_REPLY.length >= 300 && WEEKLY_BRIEF_REPLY.length <= 600).toBe(true)
  expect(WEEKLY_BRIEF_REPLY).not.toMatch(/[#*`<>|-]|\n\n\n/)
})
