import { expect, test } from 'vitest'
import type { HintSpan } from '../../common/records/assignment'
import { clauseSpans, normalizeReciteText } from './clauses'
import { defaultHintSpans, mergeSpans, reciteHintSpans } from './hints'
import { lineKindsWithOverride, reciteLineKinds, reciteLines } from './lines'
import { editorPieces, maskedPieces, sliceTokens, wholeLines } from './pieces'
import {
  buildReciteScript,
  contentWithText,
  editedReciteScript,
  fnv1aHex,
  isReciteScriptCurrent,
  stretchesOf,
} from './script'

const cut = (text: string, spans: readonly { s: number; e: number }[]) =>
  spans.map(({ s, e }) => text.slice(s, e))

test('a text is tidied without touching its lines', () =>
  expect(normalizeReciteText('\r\n一\r\r\r\n二 \n')).toBe('一\n\n二 '))

test.each([
  ['春风吹绿了柳枝，小鸟在枝头唱歌。', ['春风吹绿了柳枝，', '小鸟在枝头唱歌。']],
  ['春晓\n 春眠：不觉、晓 \n……', ['春晓', '春眠：不觉、晓', '……']],
  [
    'It is spring. Mr. Wind, warm at 3.5 degrees\nblows.\n1. Run.',
    ['It is spring.', 'Mr. Wind,', 'warm at 3.5 degrees', 'blows.', '1. Run.'],
  ],
  ['Hi, 😀你好！”', ['Hi,', '😀你好！”']],
  ['问：“好吗？！”他说，"好。"就走了。', ['问：“好吗？！”', '他说，', '"好。"', '就走了。']],
  [
    'It costs 1,000,000 yuan at 7:15. Go at 6 a.m. Run.',
    ['It costs 1,000,000 yuan at 7:15.', 'Go at 6 a.m.', 'Run.'],
  ],
  ['父母呼　应勿缓\n〔唐〕　李白', ['父母呼', '应勿缓', '〔唐〕　李白']],
])('the clauses of %j', (text, clauses) => expect(cut(text, clauseSpans(text))).toEqual(clauses))

const BIRDS = '春风吹绿了柳枝，小鸟在枝头唱歌。'
test.each([
  [BIRDS, [], ['春风', '小鸟']],
  [BIRDS, ['柳枝', '唱歌'], ['柳枝', '唱歌']],
  // The model counted a clause too many: its second word has no place, so ours takes it.
  [BIRDS, ['春风', '柳枝', '唱歌'], ['春风', '小鸟']],
  [BIRDS, ['', '蝴蝶'], ['春风', '小鸟']],
  ['一，二三四，五六七。', ['二三', '六七'], ['一', '二三', '六七']],
  ['人之初，性本善。', ['人之初', '本善'], ['人之', '本善']],
  ['父母呼　应勿缓', ['父母呼', '应勿缓'], ['父母', '应勿']],
  ['1. decide v. 决定 →\n春😀来了', [], ['decide', '春']],
  ['2. disappear /ˌdɪsəˈpɪə/ v. 消失；消逝', ['disappear', '消逝'], ['disappear']],
  ['……', [], []],
  ['长方形的面积=长×宽\n长×宽×高=体积\nnǚ’ér 女儿', [], ['长方', '长', 'nǚ’ér']],
  ['1、宪法是根本法。（2）答：北京。①生于忧患', [], ['宪法', '北京', '生于']],
  ['A: Good morning,\n1840年战争。3.14\n②', [], ['Good', '1840', '3.14', '②']],
])('the core words of "%s" with %j are %j', (text, words, expected) =>
  expect(cut(text, reciteHintSpans(text, words))).toEqual(expected),
)

test('a text without clauses is marked at its head, middle and tail', () => {
  const spans = (text: string) => defaultHintSpans(text).map(({ s, e }) => `${s}-${e}`)
  expect(['一二三四五六七八', '一二三四五', '一二三四', '，'].map(spans)).toEqual([
    ['0-2', '3-5', '6-8'],
    ['0-3', '3-5'],
    ['0-4'],
    [],
  ])
  const odd: HintSpan[] = [
    { s: 3, e: 5 },
    { s: 0, e: 4, on: false },
    { s: 9, e: 9 },
    { s: NaN, e: 3 },
  ]
  expect(mergeSpans(odd)).toEqual([{ s: 0, e: 5, on: false }])
})

test.each([
  ['春日\n〔宋〕佚名\n春风吹绿了柳枝，', 'title author body'],
  ['春日，\n〔宋〕佚名\n春风', 'body body body'],
  ['《面朝大海与春暖花开》\n\n海子\n从明天起', 'title blank author body'],
  ['只有一行', 'body'],
  [`小蝌蚪\n${'青蛙妈妈低头一看，'.repeat(5)}`, 'title body'],
  ['题目：山行\n作者：杜牧（唐代）\n远上寒山石径斜，', 'title author body'],
  ['春日\n宋代：朱熹\n胜日寻芳泗水滨，', 'title author body'],
  ['1.元日\n[宋]王安石\n爆竹声中\n\n2.清明\n[唐]杜牧\n清明时节', 'title author body blank title author body'],
  [
    '古诗二首\n村居\n[清]高鼎\n草长莺飞，\n咏柳\n唐·贺知章\n碧玉妆成',
    'title title author body title author body',
  ],
  ['古诗二首\n村居\n高鼎\n草长莺飞二月天，', 'title title author body'],
  [
    '古诗二首\n村居\n高鼎\n草长莺飞\n忙趁东风\n咏柳\n贺知章\n碧玉妆成',
    'title title author body body title author body',
  ],
  ['古诗二首\n村居\n草长莺飞\n忙趁东风\n咏柳\n碧玉妆成', 'title author body body body body'],
  ['静夜思\n床前明月光，\n疑是地上霜\n（唐）李白', 'title body body body'],
  ['乡愁\n余光中\n小时候\n\n长大后\n明天在这头', 'title author body blank body body'],
  ['Twinkle, Twinkle, Little Star\nTwinkle, twinkle, little star,', 'title body'],
  ['school n. 学校\nlook after 照顾\nbeautiful 美丽的', 'body body body'],
  ['Unit 1\npen /pen/ 钢笔\nbag /bæg/ 书包', 'title body body'],
  ['1×1=1\n1×2=2 2×2=4', 'body body'],
  ['路程=速度×时间\n总价=单价×数量', 'body body'],
  ['一七得七\n二七十四 三七二十一', 'body body'],
  ['守株待兔 亡羊补牢 画蛇添足\n掩耳盗铃 刻舟求剑 井底之蛙', 'body body'],
  ['red blue\ngreen black', 'body body'],
])('the lines of %j are %s', (text, kinds) => expect(reciteLineKinds(text).join(' ')).toBe(kinds))

test('stored roles of lines hold where they fit', () => {
  expect(lineKindsWithOverride('一，\n二', ['center', '?'])).toEqual(['center', 'body'])
  expect(lineKindsWithOverride('一，\n二', ['center'])).toEqual(['body', 'body'])
  expect(reciteLines('😀，\n\n二').map(({ s, e }) => [s, e])).toEqual([
    [0, 3],
    [4, 4],
    [5, 6],
  ])
})

const FORMULA = '勾股定理：$a^2+b^2=c^2$，\n坐标 $(x, y)$ 要记牢。'
const shown = (pieces: readonly { text: string; cover?: number }[]) =>
  pieces.map(({ text, cover }) => (cover === undefined ? text : `[${text}]`)).join('')

test('masks cover whole formulas or none of them', () => {
  const tokens = reciteHintSpans(FORMULA, ['a^2+b^2'])
  expect(cut(FORMULA, tokens)).toEqual(['a^2+b^2', 'x', 'y'])
  const mask = (mode: 'word' | 'odd' | 'even') => shown(maskedPieces(FORMULA, tokens, mode))
  expect(mask('word')).toBe('[勾股定理：]$a^2+b^2=c^2$[，\n坐标 ]$(x, y)$[ 要记牢。]')
  expect(mask('odd')).toBe('[勾股定理：$a^2+b^2=c^2$，]\n坐标 $(x, y)$[ 要记牢。]')
  expect(mask('even')).toBe('勾股定理：$a^2+b^2=c^2$，\n[坐标 $(x, y)$] 要记牢。')
  const struck = tokens.map((token, i) => ({ ...token, on: i !== 0 }))
  expect(shown(maskedPieces(FORMULA, struck, 'word'))).toMatch(/^\[勾股定理：\$a\^2.*，\n坐标 \]/s)
  const boxes = editorPieces(FORMULA, struck).flatMap(({ text, core }) => (core ? [[core.index, text]] : []))
  expect(boxes).toEqual([
    [0, '$a^2+b^2=c^2$'],
    [1, '$(x, y)$'],
  ])
})

test('a covered block runs over lines, but a formula over several lines stays in one', () => {
  const text = '一\n二三'
  const pieces = [{ text: '一\n二', cover: 7 }, { text: '三' }]
  expect(reciteLines(text).map(({ s, e }) => shown(sliceTokens(pieces, s, e)))).toEqual(['[一]', '[二]三'])
  expect(wholeLines('记住\n$$\na=b\n$$\n就好').map(({ i, s, e }) => [i, s, e])).toEqual([
    [0, 0, 2],
    [1, 3, 12],
    [4, 13, 15],
  ])
})

test('a model’s words reach every line of a long text', () => {
  const lines = Array.from({ length: 130 }, (_, i) => `第${i}行开头，第${i}行末尾。`)
  const text = lines.join('\n\n')
  const stretches = cut(text, stretchesOf(text))
  expect([stretches.length, stretches[0], stretches.at(-1)]).toEqual([57, lines[0], lines[129]])
  const words = stretches.map((stretch) => stretch.match(/开头|末尾/g)!)
  const [paragraph] = buildReciteScript(text, words).paragraphs
  expect(new Set(cut(text, paragraph!.tokens))).toEqual(new Set(['开头', '末尾']))
  expect(paragraph!.tokens).toHaveLength(260)
})

test('a script belongs to the content that it was made from', () => {
  expect([fnv1aHex(''), fnv1aHex('a')]).toEqual(['811c9dc5', 'e40c292c'])
  const content = '【第 1 页】\n春日\n一，\r\n二\n\n【第 2 页】\n三'
  const script = buildReciteScript(content, [['', ' ']])
  expect(script).toMatchObject({ by: 'local', paragraphs: [{ text: '春日\n一，\n二\n\n三' }] })
  expect(isReciteScriptCurrent(script, content)).toBe(true)
  expect(isReciteScriptCurrent(script, content.replace('\r', ''))).toBe(false)
  const edited = editedReciteScript({ ...script, by: 'model' }, '四，五')
  expect(edited).toMatchObject({ sourceHash: script.sourceHash, by: 'local', edited: true })
  expect(isReciteScriptCurrent(edited, content)).toBe(true)
  // Such scripts were stored once, and left nothing to learn.
  expect(isReciteScriptCurrent(editedReciteScript(script, ''), content)).toBe(false)
  expect(isReciteScriptCurrent(buildReciteScript(''), '')).toBe(true)
  // Another version took the teacher's message for the text.
  const notice = '作业：背诵《春晓》'
  const kept = editedReciteScript(buildReciteScript(notice), notice)
  expect(isReciteScriptCurrent(kept, notice)).toBe(true)
  delete kept.edited
  expect(isReciteScriptCurrent(kept, notice)).toBe(false)
})

const ORDER = '背诵《观潮》第2自然段，家长签字'
test.each([
  ['written below an order', ORDER, '潮来之前，江面很平静。', true],
  ['chosen from the text', '午后一点。\n潮来之前，江面很平静。', '潮来之前，江面很平静。', true],
  ['that is the content', '潮来之前，江面很平静。', '潮来之前，江面很平静。', false],
  ['that is the order', ORDER, ORDER, false],
])('a teacher gets a text %s once', (_, content, text, isAdded) => {
  const practice = { kind: 'recite' as const, script: editedReciteScript(buildReciteScript(content), text) }
  const told = contentWithText({ content, practice })
  expect([told.startsWith(content), told !== content, told.endsWith(text)]).toEqual([true, isAdded, true])
  expect(contentWithText({ content: '改过了', practice })).toBe('改过了')
})

test.each([
  ['背诵《静夜思》，周一检查', ''],
  ['背Unit 6单词', ''],
  ['静夜思背诵', ''],
  ['练字帖两页', ''],
  ['Recite Unit 3\nCopy the words three times', ''],
  ['语文：背诵静夜思\n数学：口算', ''],
  ['背诵第二段\n声音洪亮\n家长签字', ''],
  ['今天的语文作业：\n1. 背诵《望天门山》\n2. 预习第18课\n请家长签字，谢谢配合！', ''],
  ['抄生字：云 雨 田 火', '抄生字：云 雨 田 火'],
  ['背诵《静夜思》：床前明月光，疑是地上霜。', '背诵《静夜思》：床前明月光，疑是地上霜。'],
  ['那天老师让我背课文，我站起来，脸一下子红了。', '那天老师让我背课文，我站起来，脸一下子红了。'],
])('until a model has read %j, %j is there to learn', (content, text) =>
  expect(buildReciteScript(content).paragraphs[0]?.text ?? '').toBe(text),
)

const POEM = '清明\n杜牧\n清明时节雨纷纷，路上行人欲断魂。\n借问酒家何处有？'
test.each([
  ['背Unit 3单词，明天听写', 'one two three four five', ''],
  ['背单词', 'read\nlisten\ncopy', ''],
  ['背熟7的乘法口诀，明天抽查', '一七得七\n二七十四 三七二十一', ''],
  ['语文作业：\n1.抄写词语\n2.背诵古诗。', POEM, '3.预习第17课'],
  ['各位家长晚上好！\n背诵下面的古诗：', POEM, '🌹🌹🌹\n家长签字'],
  ['', POEM, '家长签字：________'],
  ['背诵课文', POEM, '数学：练习册第23页'],
  [
    '1.背诵《清明》',
    `${POEM}\n2.背诵《江雪》\n千山鸟飞绝，万径人踪灭。\n孤舟蓑笠翁，独钓寒江雪。`,
    '家长签字',
  ],
])('below ‹%s› %j is learnt, without ‹%s›', (above, text, below) =>
  expect(buildReciteScript(`${above}\n${text}\n${below}`).paragraphs[0]?.text).toBe(text),
)

test('a text that its order quotes is found below the order, with its words', () => {
  const verse = '少壮不努力，老大徒伤悲。'
  const notice = `背诵“${verse}”，明天默写\n${verse}\n家长签字`
  expect(buildReciteScript(notice).paragraphs[0]!.text).toBe(verse)
  const [found] = buildReciteScript(notice, [[], ['努力', '伤悲'], []]).paragraphs
  expect([found!.text, cut(verse, found!.tokens)]).toEqual([verse, ['努力', '伤悲']])
})

test('a photographed text is learnt without the signs of its markup', () =>
  expect(buildReciteScript('# **咏鹅**\n**鹅**，鹅，鹅，\n2*3*4').paragraphs[0]!.text).toBe(
    '咏鹅\n鹅，鹅，鹅，\n2*3*4',
  ))

/** A pupil can cut a line away, but doesn’t miss one of his speech that isn’t there. */
test.each([
  '明日歌\n明日复明日，\n明日何其多。',
  '村晚\n草满池塘水满陂，山衔落日浸寒漪。\n牧童归去横牛背，短笛无腔信口吹。',
  '慈母情深\n母亲说完，立刻又坐了下去，立刻又弯曲了背。\n“妈妈，家长会你来吗？”我问。',
  'A: Do you have homework?\nB: Yes. I copy new words, and my parents sign it.',
  '春天 花朵 小鸟 柳树\n作业 检查 家长 老师',
  '老牛的背宽宽的。\n小牛跟着妈妈。\n它俩配合得很默契。',
  '大家好！\n让我们一起书写祖国美好的明天！\n谢谢大家',
  '每个人都行动起来，保护环境！\n明天，我们将背起行囊！\n祖国的明天，将交到少年手中！',
  '太阳对我眨眼睛\n鸟儿唱歌给我听',
  '自我介绍\n大家好，我叫小明。\n我喜欢读书',
  '我的一天\n早上我背古诗\n下午我写作业\n晚上我看书',
  '我的好习惯\n放学先写作业\n写完我自己检查',
  '我的一天\n早上我写作业\n晚上妈妈听我背古诗',
  '奶奶的手\n奶奶的手很温暖。\n奶奶用它给我缝书包',
  '竞选稿\n我想当学习委员。\n我的理由如下：\n我每天背一首古诗',
])('a text stays whole, also between orders: %j', (text) => {
  expect(buildReciteScript(text).paragraphs[0]!.text).toBe(text)
  expect(buildReciteScript(`背诵课文，明天检查\n${text}\n家长签字：`).paragraphs[0]!.text).toBe(text)
})

test('a row of marks takes no longer to read than any other line', () => {
  const row = `${'、'.repeat(80)} `
  expect(buildReciteScript(`背诵课文\n一，二。\n${row}\n三`).paragraphs[0]!.text).toContain('三')
})

test('a text that nobody gives an order about ends with its last line', () => {
  const text = '好习惯儿歌\n早睡早起身体好。\n按时完成作业\n读书写字要端正'
  expect(buildReciteScript(text).paragraphs[0]!.text).toBe(text)
})
