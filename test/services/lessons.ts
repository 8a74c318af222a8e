// Replies about one question of the pupil's homework: hints in a conversation, the second look at a marked question,
// and the pages and checks of a wrong item.
import { exercisesIn, materialIn, type Numbered } from '../samples/find'
import { recognise } from '../samples/recognise'
import type { Exercise, Paper } from '../samples/exercises'
import { secondLook } from '../samples/marks'
import { fence } from '../samples/texts'
import type { ChatAsk } from './chat'

type Reply = string | undefined

/** The reply to a request about a known question, or undefined. */
export async function lessonReply(ask: ChatAsk): Promise<Reply> {
  // review answers every request of this kind, even one without a usable photo, so the other
  // replies are not tried.
  if (ask.prompt.includes('作业复核老师')) return review(ask)
  // Each function returns undefined for what it doesn't handle, which passes the request on. hint
  // comes last because it is async: its promise would end the chain even if it resolves to
  // undefined.
  return wrongItemReply(ask) ?? companionReply(ask) ?? hint(ask)
}

/** Judges the answer as the marking service and the report do. */
async function review({ images }: ChatAsk): Promise<string> {
  const place = images[0] ? await recognise(images[0]) : undefined
  // Prefers the question that was recognised in the photo, otherwise takes the first one on the
  // page.
  const exercise = place?.paper && (place.exercise ?? place.paper.pages[place.page]![0])
  // No photo, or a sheet instead of a paper, still gives valid JSON with the same outer shape.
  if (!exercise) return JSON.stringify({ solve: '', blocks: [] })
  return JSON.stringify(secondLook(exercise))
}

/**
 * The markers in the user's text are tested first, then the role named in the system text. The
 * exercise may be missing until the guard further down, so the branches before it need their own
 * fallbacks.
 */
function wrongItemReply({ system, user }: ChatAsk): Reply {
  const exercise = exercisesIn(user)[0]
  if (/学生的回答】|学生的作答】/.test(user)) {
    // Takes what stands between the marker and the next 【, or an empty string if nothing does.
    const answer =
      user
        .split(/学生的[回作]答】\n?/)[1]
        ?.split('【')[0]
        ?.trim() ?? ''
    // Judged by length and wording, not against the right answer: '不知道' fails, and so does an
    // empty or one-character answer.
    const lost = answer.length < 2 || /不知道|不会|忘了|一个字也没写/.test(answer)
    return lost
      ? `不合格\n没关系，先想这一步：${exercise?.idea ?? '题目给了什么，要求什么？'}`
      : '合格\n说到点子上了，关键的一步也讲清楚了。'
  }
  if (user.includes('【刚才问的与结果】')) {
    // Without a count this is NaN, which fails the comparison and is falsy, so it gets the same
    // reply as 0. One or two right answers get the middle reply.
    const right = Number(/里合格 (\d+) 题/.exec(user)?.[1])
    if (right >= 3) return '这道题你真的弄懂了。下次遇到类似的，先停下来看清条件，再动笔。'
    return right
      ? '有几问说对了，还有几问卡住。把卡住的那一步再看一遍，明天再来试一次。'
      : '这次没说上来，没关系。先回去把「一步步解出来」读一遍，再来找我。'
  }
  // The exercise's own first point goes before the one named in the text; the general phrase keeps
  // the question sentences readable when both are missing.
  const point = exercise?.points[0] ?? /知识点：(.+)/.exec(user)?.[1] ?? '这个知识点'
  if (user.includes('【出题要求】')) return oralQuestions(point, exercise)
  if (user.includes('【出两个部分】')) return writtenQuestions(point, exercise)
  // The question lists above can do without an exercise, the pages below can't.
  if (!exercise) return undefined
  if (system.includes('你是给学生讲题的辅导老师')) return solvePage(exercise)
  if (system.includes('你是面向零基础学生的知识讲解老师')) return knowledgePage(exercise, user)
  return system.includes('你是出题老师') ? drillPage(exercise, user) : undefined
}

const questions = (list: object[]) => fence('json', JSON.stringify({ questions: list }, null, 2))

const oralQuestions = (point: string, exercise?: Exercise) =>
  questions([
    { no: 1, q: `用自己的话说说，${point}讲的是什么？`, point, hint: '先说它用在什么情形下' },
    {
      no: 2,
      q: '这道题里，哪句话提醒你要用它？',
      point: '从题目里找线索',
      hint: '把题目再读一遍，找最关键的条件',
    },
    {
      no: 3,
      q: '你上次卡在哪一步？现在会怎么做？',
      point: exercise?.step ?? '改正错误的一步',
      hint: '从第一步开始慢慢说',
    },
    {
      no: 4,
      q: '换一组数字，你还会按同样的顺序做吗？为什么？',
      point: '换个样子再用',
      hint: '想想每一步的理由',
    },
  ])

/** The same question with other numbers; formulas keep theirs. */
function likeIt(ask = '自己举一个例子，再做一遍'): string {
  // Splitting at $ puts formulas at odd indexes, where they stay as they are. Elsewhere whole
  // numbers grow by 2: '买 3 本 $4x$' becomes '买 5 本 $4x$'. The lookarounds leave decimals such as
  // 2.5 alone and stop a match on part of a longer number.
  const other = ask
    .split('$')
    .map((part, i) => (i % 2 ? part : part.replace(/(?<![\d.])\d+(?![\d.])/g, (n) => String(Number(n) + 2))))
    .join('$')
  // Nothing changed means no whole number outside a formula, which is also the case for the
  // default text. The pupil is then asked to vary the question.
  return other === ask ? `照着原题的样子换一个例子，写出你的答案和理由。（原题：${ask}）` : other
}

/**
 * Without an exercise the second question's hint is undefined, and JSON.stringify leaves that
 * field out.
 */
const writtenQuestions = (point: string, exercise?: Exercise) =>
  questions([
    { no: 1, part: 'basic', q: `写出${point}的内容。`, point, hint: '一句话或一个式子就够' },
    {
      no: 2,
      part: 'basic',
      q: '写出这道题的第一步，并说明理由。',
      point: '找准入手的一步',
      hint: exercise?.idea,
    },
    {
      no: 3,
      part: 'similar',
      q: likeIt(exercise?.ask),
      point,
      hint: '步骤和原题一样',
    },
    {
      no: 4,
      part: 'similar',
      q: `自己出一道考${point}的题，写出它的答案。`,
      point,
      hint: '把原题的条件换一个',
    },
  ])

/**
 * The conditions are the clauses of the question itself, cut at ，。； with the asking clause
 * dropped. '长 5，宽 3，面积是多少？' lists '长 5' and '宽 3'.
 */
const solvePage = ({ ask, idea, steps, right, reason }: Exercise) =>
  `## 一、这道题在问什么
${ask}

## 二、题目给了什么（把条件一条条列出来）
${ask
  .split(/[，。；]/)
  .filter((part) => part && !/[？?]/.test(part))
  .map((part) => `- ${part.trim()}`)
  .join('\n')}

## 三、一步步解出来
${idea}

${steps.map((step, i) => `${i + 1}. ${step}`).join('\n')}

## 四、答案
${right}

## 五、回头看：为什么这么做
${idea}${reason ? `最容易错的地方：${reason}` : ''}`

function knowledgePage({ points }: Exercise, text: string): string {
  const all = materialIn(text)?.points ?? []
  // Names match in either direction, so '勾股定理' and '勾股定理的应用' belong together whichever side has
  // the longer form.
  const own = all.filter(({ name }) => points.some((point) => point.includes(name) || name.includes(point)))
  const others = all.filter((point) => !own.includes(point))
  const groups: [string, typeof all][] = [
    ['先认识要用到的概念', others],
    ['这道题真正考的', own],
  ]
  // Empty groups go before the numbering, so a single remaining group is still 第 1 组.
  return groups
    .filter(([, list]) => list.length)
    .map(([name, list], i) => {
      // exam and trap are optional; filtering keeps a missing one from leaving a blank paragraph.
      const entries = list.map(({ name: title, text: content, exam, trap }) =>
        [`### ${title}`, content, exam && `常见的问法：${exam}。`, trap && `容易错：${trap}。`]
          .filter(Boolean)
          .join('\n\n'),
      )
      return `## 第 ${i + 1} 组 · ${name}\n\n${entries.join('\n\n')}`
    })
    .join('\n\n')
}

function drillPage(exercise: Exercise, text: string): string {
  const material = materialIn(text)
  // At most four, because the options are lettered from 'ABCD'.
  const points = material?.points.slice(0, 4) ?? []
  const options = points.map(({ name }, i) => `${'ABCD'[i]}. ${name}`)
  // Two items per point: a choice among the points and a judgement. A known trap makes a false
  // statement; without one the definition itself serves as a true one.
  const basic = points.flatMap(({ name, text: content, trap }, i) => [
    {
      type: 'choice',
      stem: `「${content}」说的是哪个知识点？`,
      options,
      answer: `${'ABCD'[i]}. ${name}。其他三个说的不是这件事。`,
      hint: '抓住句子里最特别的词',
    },
    trap
      ? { type: 'judge', stem: `${trap}，这样做是对的。`, answer: `错误。${content}`, hint: '先说出定义' }
      : { type: 'judge', stem: content, answer: '正确', hint: '和定义对照一下' },
  ])
  const solved = ({ ask, steps, right, idea }: Exercise) => ({
    type: 'solve',
    stem: ask,
    answer: `${steps.join('\n')}\n答：${right}`,
    hint: idea,
  })
  // A material with pages is a paper, whose other questions can be practised. Any other material
  // leaves the second group empty.
  const others = material && 'pages' in material ? (material as Paper).pages.flat() : []
  // The current question is recognised by its wording and left out, since it comes in the last
  // group.
  const mixed = others.filter(({ ask }) => ask !== exercise.ask).slice(0, 3)
  const similar = [
    {
      type: 'fill',
      stem: `${exercise.ask}\n做这道题，第一步要想到____。`,
      answer: exercise.points[0],
      hint: exercise.idea,
    },
    solved(exercise),
  ]
  // Counts on across the groups. With four points and three mixed questions, the groups get 1–8,
  // 9–11 and 12–13.
  let no = 0
  const groups = [
    { title: '第 1 组 · 先练最基础的一步', level: '基础', items: basic },
    { title: '第 2 组 · 把知识点合起来用', level: '提高', items: mixed.map(solved) },
    { title: '第 3 组 · 回到本题这类', level: '本题', items: similar },
  ].map((group) => ({ ...group, items: group.items.map((item) => ({ no: ++no, ...item })) }))
  return fence('json', JSON.stringify({ groups }, null, 2))
}

function companionReply({ system, user }: ChatAsk): Reply {
  if (!system.includes('陪着学生写作业的督导老师')) return undefined
  // The amount is repeated as the pupil wrote it, in digits or Chinese numerals. This test comes
  // first, so '20 分钟写完' is taken as a time and not as finished work.
  const minutes = /([\d一二三四五六七八九十半]+) ?分钟/.exec(user)?.[1]
  if (minutes) return `好，按 ${minutes} 分钟来`
  if (/不知道要?多久|不确定/.test(user)) return '那开始吧，我帮你记着时间'
  if (/背诵|背会/.test(user)) return '先把第一句读三遍，再合上书说给我听。'
  if (/写完|做完/.test(user)) return '好，我们从拿不准的那一题看起。你最没把握的是哪一题？'
  if (/休息|不想写/.test(user)) return '好，歇一会儿，回来叫我。'
  return undefined
}

const GIVE_UP = /直接告诉我|告诉我答案|我放弃|给我答案|完整讲/

/** Leads on by one step; the whole way only to somebody who asks for it. */
async function hint({ system, user, images, prompt }: ChatAsk): Promise<Reply> {
  const place = images[0] ? await recognise(images[0]) : undefined
  // A photo takes precedence over questions in the text. Numbers run through the whole paper:
  // after a first page with 6 questions, the next page starts at 7.
  const shown: Numbered[] = place?.paper
    ? place.paper.pages[place.page]!.map((exercise) => ({
        ...exercise,
        no: place.paper!.pages.flat().indexOf(exercise) + 1,
      }))
    : exercisesIn(user)
  // NaN when no number is named; it equals nothing, so the search by number finds no question.
  const number = Number(/第 ?(\d+) ?题/.exec(user)?.[1])
  // Shown questions come first and win when the same number also occurs in the system text or the
  // prompt.
  const asked = [...shown, ...exercisesIn(system), ...exercisesIn(prompt)]
  // Tries the named number, then the question recognised in the photo, then the first shown one
  // not marked 'ok'. The photo's question is compared by its wording because the shown entries are
  // copies.
  const exercise =
    asked.find(({ no }) => no === number) ??
    (place?.paper && place.exercise ? shown.find(({ ask }) => ask === place.exercise!.ask) : undefined) ??
    (shown.length ? shown.find(({ verdict }) => verdict !== 'ok') : undefined)
  if (!exercise) return undefined
  const { no, idea, right, steps } = exercise
  if (GIVE_UP.test(user)) {
    return `好，我们把第 ${no} 题完整走一遍。\n\n${idea}\n\n${steps.map((step, i) => `${i + 1}. ${step}`).join('\n')}\n\n**答案：${right}**\n\n合上它，自己再写一遍，卡住了告诉我是哪一步。`
  }
  return `我们来看第 ${no} 题。先不急着算。\n\n${idea}\n\n**按这个想法，你的第一步会写什么？**`
}
