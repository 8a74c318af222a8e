import { createStore } from 'zustand'
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import type { ReciteLog, ReciteScript } from '../../common/records/assignment'
import { fakeBridge } from '../bridge'
import { EMPTY_CAPTION } from '../voice/caption'
import type { VoiceSurface } from '../voice/VoiceSurface'
import { Recitation } from './Recitation'
import { buildReciteScript } from './script'
import { selectionIn, textOffsetIn } from './textOffset'

const CONTENT = '春风吹绿了柳枝，小鸟在枝头唱歌。'
const START = 1_800_000_000_000

let scripts: ReciteScript[]
let logs: ReciteLog[]
/** The requests for core words, answered by the test. */
let asked: ((words: string[][]) => void)[]
let stop = () => {}

function open(stored?: ReciteScript, content = CONTENT): Recitation {
  const recitation = new Recitation({
    stored,
    content: () => content,
    onScript: (script) => scripts.push(script),
    onLog: (log) => logs.push(log),
  })
  stop = recitation.start()
  return recitation
}
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const words = ({ state }: Recitation) => {
  const { text, tokens } = state.getState().script.paragraphs[0]!
  return tokens.map(({ s, e, on }) => (on ? '' : '-') + text.slice(s, e)).join(' ')
}

beforeEach(() => {
  vi.useFakeTimers({ now: START })
  scripts = []
  logs = []
  asked = []
  fakeBridge({ reciteCores: () => new Promise((answer) => asked.push(answer)) })
})
afterEach(() => {
  stop()
  fakeBridge(null)
  vi.useRealTimers()
})

it('stores a new script at once and takes the better words when they come', async () => {
  const recitation = open()
  expect(scripts.map(({ by }) => by)).toEqual(['local'])
  asked[0]!([['柳枝', '唱歌']])
  await pass(0)
  expect([words(recitation), scripts.at(-1)!.by]).toEqual(['柳枝 唱歌', 'model'])
  stop()
  open(scripts.at(-1))
  expect([scripts.length, asked.length]).toEqual([2, 1])
  stop()
  open(scripts.at(-1), '别的内容')
  expect([scripts.length, asked.length]).toEqual([3, 2])
})

const POEM = '山行\n远上寒山石径斜，白云生处有人家。'
const PASTED = `周五我会请他们站到讲台上来\n${POEM}\n背好了告诉我`
const FOUND = [[], ['山行'], ['寒山', '白云'], []]

it.each<[string, (recitation: Recitation) => void, (recitation: Recitation) => void]>([
  ['covers the text', (recitation) => recitation.cover(), (recitation) => recitation.readAgain()],
  ['edits it', (recitation) => recitation.edit(), (recitation) => recitation.leaveEditor()],
  ['reads aloud', (recitation) => recitation.reading.start(), (recitation) => recitation.reading.stop()],
])('nothing moves while the pupil %s; what was found comes afterwards', async (_, act, end) => {
  const recitation = open(undefined, PASTED)
  const { text } = recitation
  act(recitation)
  asked[0]!(FOUND)
  await pass(0)
  expect(recitation.text).toBe(text)
  end(recitation)
  expect([recitation.text, words(recitation)]).toEqual([POEM, '山行 寒山 白云'])
})

it.each<[string, (recitation: Recitation) => void]>([
  ['struck a word out', (recitation) => recitation.toggleWords({ s: 0, e: 2 }, false)],
  [
    'written a text of his own',
    (recitation) => {
      recitation.edit()
      recitation.write('只背这一句。')
      recitation.finishEditing()
    },
  ],
  ['left', () => stop()],
])('a late answer changes nothing once the pupil has %s', async (_, act) => {
  const recitation = open(undefined, PASTED)
  act(recitation)
  const before = scripts.length
  asked[0]!(FOUND)
  await pass(0)
  expect(scripts).toHaveLength(before)
})

it('finds the text that we have missed, and says so when there is none', async () => {
  const order = '今日作业：\n1.背诵《春望》'
  const bare = open(undefined, order)
  expect(bare.state.getState().picking).toBe(true)
  asked[0]!([[], []])
  await pass(0)
  expect([bare.text, bare.state.getState().picking]).toEqual(['', false])
  // The small card asks nothing again.
  bare.comeBack()
  expect(asked).toHaveLength(1)
  stop()
  const hidden = open(undefined, '背诵《三字经》前两句，明天家长签字\n背诵要大声')
  asked[1]!([[], ['背诵']])
  await pass(0)
  expect(hidden.text).toBe('背诵要大声')
})

it.each<[string, string[][]]>([
  ['no answer', []],
  ['nothing that says which lines are learnt', [[''], [''], [''], ['']]],
  ['words that have slipped by a line', [[], [], ['山行'], ['寒山']]],
])('keeps the text with %s', async (_, answer) => {
  const recitation = open(undefined, PASTED)
  const { text } = recitation
  asked[0]!(answer)
  await pass(0)
  expect(recitation.text).toBe(text)
  // It is asked about again the next time.
  stop()
  open(scripts.at(-1), PASTED)
  expect(asked).toHaveLength(2)
})

it('gives a text back the next time that one answer has taken away', async () => {
  const recitation = open(undefined, PASTED)
  const { text } = recitation
  asked[0]!([[], [], [], []])
  await pass(0)
  expect(recitation.text).toBe('')
  stop()
  expect(open(scripts.at(-1), PASTED).text).toBe(text)
  expect(asked).toHaveLength(2)
})

it('keeps what was found while the pupil covered words until the end, and what he did', async () => {
  const recitation = open(undefined, PASTED)
  recitation.cover()
  asked[0]!([[], [], [], []])
  await pass(0)
  recitation.finish()
  expect([logs.at(-1)?.endedAt, scripts.at(-1)!.by]).toEqual([START, 'model'])
  stop()
  const again = open(scripts.at(-1), PASTED)
  again.cover()
  asked[1]!(FOUND)
  await pass(0)
  again.finish()
  expect(scripts.at(-1)!.paragraphs[0]!.text).toBe(POEM)
})

it('keeps what a model has found until there is something better', async () => {
  const recitation = open(undefined, PASTED)
  asked[0]!(FOUND)
  await pass(0)
  recitation.edit()
  recitation.write('别的')
  recitation.finishEditing()
  recitation.extractAgain()
  expect(recitation.text).toBe(POEM)
  asked[1]!([])
  await pass(0)
  expect(recitation.text).toBe(POEM)
  recitation.extractAgain()
  asked[2]!([[], [], ['寒山'], []])
  await pass(0)
  expect(recitation.text).toBe('远上寒山石径斜，白云生处有人家。')
})

it('asks about the first and last lines of a very long text one by one', async () => {
  const verses = Array.from({ length: 200 }, (_, i) => `第${i}句`)
  const lines: string[] = []
  fakeBridge({
    reciteCores: (parts) => {
      lines.push(...parts)
      return Promise.resolve(
        parts.map((part, i) => (i === 0 || i === parts.length - 1 ? [] : [part.slice(0, 2)])),
      )
    },
  })
  const recitation = open(undefined, ['各位家长', ...verses, '辛苦了'].join('\n'))
  await pass(0)
  expect([lines.length, lines[9], lines.at(-10)]).toEqual([57, '第8句', '第191句'])
  expect(recitation.text).toBe(verses.join('\n'))
})

it('keeps the pupil’s own words, where a new one replaces all that it overlaps', () => {
  const recitation = open()
  recitation.toggleWords({ s: 8, e: 10 }, false)
  recitation.addWord({ s: 1, e: 9 })
  expect(words(recitation)).toBe('风吹绿了柳枝，小')
  recitation.toggleWords({ s: 1, e: 9 }, false)
  expect([words(recitation), scripts.at(-1)!.edited]).toEqual(['-风吹绿了柳枝，小', true])
})

it('takes no empty text, keeps the words of an unchanged one, and can begin anew', () => {
  const recitation = open(buildReciteScript(CONTENT, [['柳枝', '唱歌']]))
  recitation.edit()
  recitation.write(' \n')
  recitation.finishEditing()
  expect(recitation.state.getState()).toMatchObject({
    draft: ' \n',
    draftProblem: expect.stringContaining('空'),
  })
  recitation.write(`${CONTENT}\n`)
  recitation.finishEditing()
  expect([words(recitation), scripts.length]).toEqual(['柳枝 唱歌', 0])
  recitation.edit()
  recitation.write('只剩这一句。')
  recitation.finish()
  expect(scripts.at(-1)).toMatchObject({ by: 'local', edited: true, paragraphs: [{ text: '只剩这一句。' }] })
  recitation.edit()
  recitation.extractAgain()
  expect(scripts.at(-1)).toMatchObject({ by: 'model', paragraphs: [{ text: CONTENT }] })
  expect(words(recitation)).toBe('柳枝 唱歌')
})

it('offers the homework for editing where it only names a text, and learns what the pupil leaves of it', () => {
  const text = '国破山河在，城春草木深。'
  const recitation = open(undefined, '今日作业：\n1.背诵《春望》')
  expect(recitation.text).toBe('')
  recitation.edit()
  // Who only looks at it learns nothing of it, unless he says so twice.
  recitation.finishEditing()
  expect(recitation.state.getState().draftProblem).toContain('再点一次')
  recitation.finish()
  expect(recitation.text).toBe('')
  recitation.write(`今日作业：\n1.背诵《春望》\n${text}`)
  recitation.finishEditing()
  expect(recitation.state.getState()).toMatchObject({ step: 'read', draft: null })
  expect(scripts.at(-1)).toMatchObject({ edited: true, paragraphs: [{ text }] })
  recitation.extractAgain()
  recitation.edit()
  recitation.finishEditing()
  recitation.finishEditing()
  expect(recitation.text).toBe('今日作业：\n1.背诵《春望》')
})

it('logs the time of each mask, the looks and the pauses', async () => {
  const recitation = open()
  const { run } = recitation
  await pass(10_000)
  recitation.cover()
  await pass(5000)
  run.peek(3)
  await pass(400)
  run.endPeek()
  recitation.chooseMask('odd')
  recitation.chooseMask('odd')
  await pass(300)
  recitation.chooseMask('word')
  await pass(2000)
  run.peek(0)
  // A look that is under way when the mask changes was none.
  recitation.chooseMask('all')
  recitation.pause()
  recitation.pause()
  run.peek(0)
  await pass(60_000)
  run.resume()
  await pass(1000)
  recitation.finish()
  const [item] = logs.at(-1)!.stats.items
  expect(item).toEqual({
    i: 0,
    reads: 0,
    modes: [
      { key: 'word', ms: 17_400, flips: 1 },
      { key: 'odd', ms: 0, flips: 1 },
      { key: 'all', ms: 0, flips: 1 },
    ],
    peeks: 1,
    peekMs: 400,
  })
  expect(logs.at(-1)).toMatchObject({
    at: START,
    endedAt: START + 78_700,
    readChars: 0,
    stats: { paragraphs: 1, ms: 18_700, pauses: 1, rounds: 1 },
  })
  expect(logs.slice(0, -1).every((log) => !('endedAt' in log))).toBe(true)
})

it('a crash loses a few seconds of what was done, and half a minute of reading at most', async () => {
  const { run } = open()
  await pass(30_000)
  expect(logs.map(({ stats }) => stats.ms)).toEqual([30_000])
  for (let looks = 0; looks < 10; looks++) {
    run.peek(looks)
    await pass(1000)
    run.endPeek()
  }
  expect(logs.at(-1)!.stats.items[0]!.peeks).toBeGreaterThan(6)
  stop()
  const stored = logs.length
  await pass(60_000)
  expect(logs).toHaveLength(stored)
})

it('does not practise while the computer sleeps, but afterwards, and whatever its clock says', async () => {
  const recitation = open()
  const awake = performance.now.bind(performance)
  const sleepUntil = (ms: number) => (performance.now = () => awake() + ms)
  await pass(10_000)
  sleepUntil(8 * 3600_000)
  recitation.pause()
  expect(recitation.run.state.getState().paused).toBe(true)
  sleepUntil(16 * 3600_000)
  recitation.run.resume()
  for (const time of [START + 24 * 3600_000, START]) {
    await pass(30_000)
    vi.setSystemTime(time)
  }
  recitation.finish()
  const { at, endedAt, stats } = logs.at(-1)!
  expect([stats.ms, stats.pauses]).toEqual([90_000, 1])
  expect(endedAt).toBeGreaterThan(at)
})

it('a homework without a text can be ended too, and was not practised', async () => {
  const recitation = open(undefined, '')
  await pass(60_000)
  recitation.finish()
  expect([logs, asked]).toEqual([[], []])
})

test('places on the screen are those in the text, whatever a formula looks like', () => {
  const text = '勾股😀：\n$a^2$是边'
  const box = document.createElement('div')
  box.innerHTML =
    '<p>勾股<b>😀</b>：</p><span>\n</span><p><span><span data-math="">a<i>2</i></span><span hidden>$a^2$</span></span>是边</p>'
  const [first, last] = box.querySelectorAll('p')
  const node = (parent: Element, at: number) => parent.childNodes[at]!
  const typeset = box.querySelector('i')!.firstChild!
  const places: [Node, number, number][] = [
    [node(first!, 0), 1, 1],
    [node(first!, 2), 1, 5],
    [typeset, 1, 6],
    [node(last!, 1), 1, 12],
    [last!, 0, 6],
    [box, 3, 13],
    [document.body, 0, -1],
  ]
  expect(places.map(([at, offset]) => textOffsetIn(box, at, offset))).toEqual(places.map(([, , sum]) => sum))
  document.body.append(box)
  const select = (from: Node, s: number, to: Node, e: number) => {
    getSelection()!.setBaseAndExtent(from, s, to, e)
    const span = selectionIn(box, text, getSelection())
    return span && text.slice(span.s, span.e)
  }
  expect(select(node(first!, 0), 1, node(last!, 1), 1)).toBe('股😀：\n$a^2$是')
  expect(select(node(first!, 2), 1, typeset, 1)).toBe('$a^2$')
  expect(select(node(first!, 2), 1, last!, 0)).toBe(null)
  box.remove()
})

it('counts a reading of the poem, and not of its title with half of it', () => {
  const recitation = open(undefined, '静夜思\n〔唐〕李白\n床前明月光，疑是地上霜。\n举头望明月，低头思故乡。')
  const call = createStore(() => ({ phase: 'off' }))
  const stream = { state: createStore(() => ({ caption: EMPTY_CAPTION, degraded: false })), reset: () => {} }
  const surface = { call: { state: call, stream, off: false }, stopAll: () => {} }
  recitation.reading.attach(surface as unknown as VoiceSurface)
  const read = (text: string) => {
    recitation.reading.start()
    call.setState({ phase: 'on' })
    recitation.reading.hear(text)
    recitation.reading.stop()
    return [recitation.state.getState().passed, recitation.reading.state.getState().notice]
  }
  expect(read('静夜思 李白 床前明月光 疑是地上霜')).toEqual([0, '这次和原文对上了 50%，再读一遍就好啦。'])
  expect(read('床前明月光 疑似地上霜 举头望明月 低头思故乡')).toEqual([1, ''])
})
