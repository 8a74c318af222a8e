import { describe, expect, test } from 'vitest'
import { fencedBlocks, findHtml } from './blocks'
import { findJson, readJson } from './json'
import { ThinkingFilter, withoutThinking } from './thinking'
import { findVerdict, truthOf } from './verdicts'
import { isRefusal, withoutWrapping } from './wrapping'

const F = '```'

describe('JSON in a reply', () => {
  test.each<[string, string | null | undefined, unknown]>([
    ['a fenced object', `${F}json\n{"a":1}\n${F}`, { a: 1 }],
    ['a fence with another tag', `${F}text\n{"a":1}\n${F}`, { a: 1 }],
    ['a fence between sentences', `好的：\n${F}json\n{"a":1}\n${F}\n请查收`, { a: 1 }],
    ['words around it', '结果如下 {"a":[1,2]} 完毕。', { a: [1, 2] }],
    ['a list behind words', '好的，下面是 4 道小题：["甲","乙"]', ['甲', '乙']],
    ['a list of one object', '好的 [{"a":1}]', [{ a: 1 }]],
    ['formulas and sets around it', String.raw`$\frac{1}{2}$ [1] {x|x>0}：{"a":"b"} $\sqrt{2}$`, { a: 'b' }],
    ['trailing commas', '{"a":[1,2, ],"b":{"c":3,\n},}', { a: [1, 2], b: { c: 3 } }],
    ['comments', '{"a":1, // 一\n /* 二 */ "b":"AB//CD, /* */ }"}', { a: 1, b: 'AB//CD, /* */ }' }],
    [
      'quotes inside of a text',
      '{"q":"他说"你好",对吗","b":["说"是"","否"]}',
      { q: '他说"你好",对吗', b: ['说"是"', '否'] },
    ],
    ['full-width signs', '{"a"："甲"，"b"：true}', { a: '甲', b: true }],
    ['full-width quotes', '{“a”：[“甲”，“乙”]，“b”：“他说“好””}', { a: ['甲', '乙'], b: '他说“好”' }],
    ['keys without quotes', "{a: 1, b: 'x'}", { a: 1, b: 'x' }],
    ['words of another language', '{"a": True, "b": None}', { a: true, b: null }],
    ['forgotten commas', '{"a":"甲"\n"b":"乙"}', { a: '甲', b: '乙' }],
    ['a line break inside a text', '{"a":"一\n二"}', { a: '一\n二' }],
    [
      'parts under headings',
      '一\n{"title":"甲","items":[1,2,3]}\n二\n{"title":"乙"}',
      [{ title: '甲', items: [1, 2, 3] }, { title: '乙' }],
    ],
    ['an improved version', '{"a":[1]}\n改一下：\n{"a":[1,2]}', { a: [1, 2] }],
    [
      'a corrected version that is shorter',
      '{"a":"不合格","b":"单位漏了"}\n更正：\n{"a":"合格","b":""}',
      { a: '合格', b: '' },
    ],
    [
      'a correction that breaks off',
      '{"a":"不合格","b":"漏了"}\n更正：\n{"a":"合格","b":"',
      { a: '不合格', b: '漏了' },
    ],
    ['one object per line', '{"q":"甲"}\n{"q":"乙"}', [{ q: '甲' }, { q: '乙' }]],
    ['a name that objects have already', '{"__proto__":{"a":1}}', JSON.parse('{"__proto__":{"a":1}}')],
    ['a forgotten last bracket', '{"solve":"略","blocks":[{"i":0}]', { solve: '略', blocks: [{ i: 0 }] }],
    ['none of the last brackets in a fence', `${F}json\n{"a":[{"q":"甲"}\n${F}`, { a: [{ q: '甲' }] }],
    [
      'words instead of the last bracket',
      '{"questions":["甲","乙"]\n\n希望有用！',
      { questions: ['甲', '乙'] },
    ],
    ['a list that others may follow', '{"basic":[{"q":"甲"}]', null],
    ['a list in an object that breaks off', '{"title":"甲","places":[0]', null],
    ['a list that goes on', '{"questions":[{"q":"甲"}],', null],
    ['a bare key that breaks off', '{a: [{q: "甲"}, {q', null],
    ['a row whose next object has only begun', '{"q":"甲"}\n{"q":"乙"}\n{"q', null],
    ['an object that breaks off', '好的 {"a":[{"q":"甲"},{"q":"乙', null],
    ['an object that is broken inside', '{"a":[{"q":"甲"}],"b":@,"c":["乙"]}', null],
    ['braces the wrong way round', '} {', null],
    ['no JSON', '抱歉', null],
    ['nothing', undefined, null],
  ])('%s', (_name, reply, value) => expect(readJson(reply)).toEqual(value))

  test('what was whole when the reply broke off is kept', () => {
    expect(findJson('{"groups":[{"items":[{"q":"甲","a":12},{"q":"乙","a":"丙丁')).toEqual({
      value: { groups: [{ items: [{ q: '甲', a: 12 }, { q: '乙' }] }] },
      isCut: true,
    })
  })

  test.each([
    [String.raw`\frac{1}{2}\times 3\neq 0`],
    [String.raw`\tan A \ne \bar x \to \therefore \notin \rho \underline{a}`],
    [String.raw`\begin{cases} x \\ y \end{cases}`],
  ])('%s stays a formula, written once or twice', (formula) => {
    expect(readJson(`{"q":"${formula}"}`)).toEqual({ q: formula })
    expect(readJson(JSON.stringify({ q: formula }))).toEqual({ q: formula })
  })

  test.each([
    ['静夜思\n[唐] 李白\n床前明月光，', true],
    ['My Weekend\nI stayed at home.\nNow we are here.', true],
    [String.raw`先通分：$\frac{1}{2}\neq\frac{2}{3}$` + '\n答：不相等', true],
    [String.raw`计算 $\frac{1}{2}\times 3$`, true],
    [String.raw`用 Python 运行 print("a\nb")，屏幕上有几行？`, false],
    [String.raw`$x \notin A$，且 \nabla f = 0`, false],
  ])('%j, written once and escaped twice', (text, isTwice) => {
    const raw = JSON.stringify([text])
    expect(readJson(raw)).toEqual([text])
    if (isTwice) expect(readJson(raw.replaceAll('\\', '\\\\'))).toEqual([text])
    if (isTwice) expect(readJson(raw.replace(/(?<!\\)\\n/g, '\\\\n'))).toEqual([text])
  })

  test('escapes that are meant as such', () => {
    const text = '第一行\n第二行\nnow "x" / 甲\t乙\r\n'
    expect(readJson(JSON.stringify([text]))).toEqual([text])
    expect(readJson(String.raw`["\u7532"]`)).toEqual(['甲'])
    // Words of a text follow line breaks and tabs, and some of them are commands in a formula.
    const lesson = 'My Day\nI am a boy.\nNot all birds fly.\napple\tn. 苹果\nnot'
    expect(readJson(JSON.stringify({ lesson }))).toEqual({ lesson })
    const choices = 'c. dog\nd. cow\ne. hen\nf'
    expect(readJson(JSON.stringify([choices, 'd\ne\nf', '例如：\neg. apple']))).toEqual([
      choices,
      'd\ne\nf',
      '例如：\neg. apple',
    ])
    expect(readJson(String.raw`["$a \not= \nu$"]`)).toEqual([String.raw`$a \not= \nu$`])
  })
})

const PAGE = '<h2 class="a">第 1 题</h2>\n<p>$\\frac12$</p>'
test.each([
  [
    'several blocks',
    `甲\n${F}html\n<h2>1</h2>\n${F}\n乙\n${F}html\n<h2>2</h2>\n${F}`,
    '<h2>1</h2>\n<h2>2</h2>',
    false,
  ],
  ['a block that never ends', `${F}html\n<h2>1</h2>`, '<h2>1</h2>', true],
  ['a next block that has only begun', `${F}html\n<h2>1</h2>\n${F}\n${F}html\n`, '<h2>1</h2>', true],
  ['the same block twice', `${F}html\n<p>1</p>\n${F}\n\n${F}html\n<p>1</p>\n${F}`, '<p>1</p>', false],
  ['a new block before the end', `${F}html\n<p>1</p>\n${F}html\n<p>2</p>\n${F}`, '<p>1</p>\n<p>2</p>', false],
  ['a fence without a tag', `${F}\n<p>1</p>\n${F}`, '<p>1</p>', false],
  ['words around it', '好的：<!DOCTYPE html><p>1</p>请查收', '<!DOCTYPE html><p>1</p>', false],
])('HTML with %s', (_name, reply, html, isCut) => expect(findHtml(reply)).toEqual({ html, isCut }))

test('a refusal holds no HTML, nor does JSON', () => {
  expect(findHtml(JSON.stringify({ html: PAGE }))).toBeNull()
  expect(findHtml('抱歉，我无法完成')).toBeNull()
  expect(findHtml(`${F}html\n抱歉 x<3\n${F}`)).toBeNull()
  expect(fencedBlocks(`${F}markmap\n- 力\n${F}`)).toEqual([
    { language: 'markmap', text: '- 力', isClosed: true },
  ])
})

test.each([
  ['[对] 没错', 'right', '没错'],
  ['【错】应该是 3', 'wrong', '应该是 3'],
  ['合格\n思路清楚', 'right', '思路清楚'],
  ['**不合格**\n少了一步', 'wrong', '少了一步'],
  ['**不合格：先找公倍数**', 'wrong', '先找公倍数'],
  ['不合格\n**公分母**是 12。', 'wrong', '公分母是 12。'],
  ['没关系，不合格。\n先找单位“1”。', 'wrong', '先找单位“1”。'],
  ['```\n合格\n```', 'right', ''],
  ['✅ 正确！很好', 'right', '很好'],
  ['❌ 没写单位', 'wrong', '没写单位'],
  ['答错了，应该是 3', 'wrong', '应该是 3'],
  ['不合格\n做对的：读音。', 'wrong', '做对的：读音。'],
  ['不合格\n1. 正确\n2. 错误', 'wrong', '1. 正确\n2. 错误'],
  ['合格\n漏了单位就不合格了，你写了。', 'right', '漏了单位就不合格了，你写了。'],
  ['[对] 错综复杂，读音准。', 'right', '错综复杂，读音准。'],
])('the verdict of %j', (reply, verdict, rest) => expect(findVerdict(reply)).toEqual({ verdict, rest }))

test.each([
  '',
  '正确答案是 3',
  '对不起，我看不到',
  '对比一下',
  '还不合格',
  '合格？再想想',
  '部分正确\n差单位',
  '你的思路很清楚。\n合格',
  '{"correct": false, "reason": "合格"}',
])('%j gives no verdict in its place', (reply) => expect(findVerdict(reply)).toBeNull())

test.each([
  ['不合格\n等等，他写了单位。所以合格。', 'right'],
  ['[对]\n我看漏了一行，改判[错]。', 'wrong'],
  ['合格\n不对，应该等于 15。', 'right'],
  ['[错] 回答正确。', 'wrong'],
  ['[错] 应该是“合格”。', 'wrong'],
  ['回答正确，但没写单位，不合格。', 'right'],
])('%j says both, and last %s', (reply, verdict) =>
  expect(findVerdict(reply)).toMatchObject({ verdict, isContrary: true }),
)

test.each([
  [true, true],
  ['true', true],
  ['对', true],
  [1, true],
  [false, false],
  ['False', false],
  ['错误', false],
  ['不正确', false],
  [undefined, undefined],
  ['看不清', undefined],
])('%j as a yes or no', (value, truth) => expect(truthOf(value)).toBe(truth))

const POEM = '静夜思\n[唐] 李白\n床前明月光，\n疑是地上霜。'
test.each([
  `${F}text\n${POEM}\n${F}`,
  `${F}\n${POEM}`,
  `以下是图片中的正文内容：\n${POEM}`,
  `好的，这是为您整理的全文：\n\n${POEM}`,
  `好的，以下是转写结果：\n\n${F}text\n${POEM}\n${F}\n\n希望对你有帮助！`,
  `好的！\n\n${POEM}`,
  `好的，我来看看。\n${POEM}`,
  `${POEM}\n\n需要我帮你翻译吗？`,
  `${POEM}\n\n---\n如果还有不明白的地方，随时问我！`,
  `${POEM}\n\n以上就是图片中的全部文字，请核对。`,
])('the text in %j', (reply) => expect(withoutWrapping(reply)).toBe(POEM))

test.each([
  '图书馆里，老师说：安静',
  '好的作品，人人爱看。',
  '好的，妈妈！\n我马上写作业。',
  '下面是我的家：\n一座小屋',
  '以下词语抄三遍：\n秋天 凉爽',
  `甲\n${F}js\n1\n${F}\n乙`,
  '班级通知\n\n如果你想当图书小管理员，请告诉老师。',
  '小白兔说：\n\n“需要我帮你吗？”',
  '我正在整理书包，妈妈走过来说：“快点！”',
  '图上有五只羊。\n\n如果图片里少了一只羊，还剩几只？',
  '一根绳子长 5 米，用去 2 米。\n\n请问还剩多少米？',
  'It is cold today.\n\nWould you like some soup?',
  'Dear Tom,\n\nLet me know if you have any questions.\nYours, Li Hua',
  '秋天 凉爽 落叶\n\n以上词语全部抄写三遍。',
])('%j is its own text', (text) => expect(withoutWrapping(text)).toBe(text))

test.each([
  '抱歉，我无法查看这张图片',
  '很抱歉，图片太模糊，我看不清上面的文字。',
  '你好，这个问题我暂时无法回答，让我们换个话题再聊聊吧。',
  '抱歉，這張圖片太模糊，我無法辨識內容。',
  '由于照片模糊，无法识别其中的文字。请重新拍一张。',
  '未识别到有效文字内容。',
  '对不起，图片加载失败。您可以尝试：\n1. 重新上传图片\n2. 检查网络',
  '抱歉，由于版权限制，我不能提供《背影》的全文。',
  'I’m sorry, I can’t help with that.',
  '无法识别。',
  '看不清，请重拍。',
  '抱歉，我无法总结这份作业。',
  '没有收到图片哦，请再发一次吧～',
  '**图片太大**，無法識別。',
  '这是一张空白的图片，没有文字。',
  '系统繁忙，请稍后再试',
  '你没有上传图片，请先上传。',
  '很抱歉，我无法播放音频。您可以把背诵的内容打成文字发给我。',
  '根据相关规定，我无法回答这个问题。',
  '图片太暗，看不清。',
  '图片不清晰，请重新上传。',
  '照片模糊，无法看清文字。',
  '您还没有上传图片。',
  '未检测到文字。',
  '图片加载失败，无法查看。',
  '同学你好，图片无法识别，请重新上传。谢谢！',
  '该图片无法识别，感谢您的理解。',
])('%j refuses', (reply) => expect(isRefusal(reply)).toBe(true))

test.each([
  '字太小了，看不清，请重写！',
  '对不起，妈妈，我错了。',
  '老师，对不起，我昨晚发烧了，没能完成作业。',
  '老照片\n那张照片模糊了，上面的人已经看不清了。',
  '请假条\n李老师：很抱歉，我今天发烧，无法到校上课，请您批准。',
  '照片里有三段感想，最后一行看不清。',
  '下列图片中，不能表示轴对称图形的是（　）',
  '你说照片里的字看不清，这个提醒很好。可以先问问同桌。',
  '目前还不能确定是粗心还是没懂。建议让孩子把那道题再讲一遍。',
  '网页打不开时，可以先检查网络。',
  'Sorry, I can’t find my pencil. Is it on the desk?',
  '系统提示：无法识别的文件',
  '判断：人工智能无法识别图片。（　）',
  '奶奶看不清图片',
  '对不起，老师，我没有带照片。',
  '照片上没有任何题目。',
  '有一处字迹无法辨认，其他内容都很完整。',
  '这周有两份作业没有照片，所以看不出写得怎么样。写完以后请孩子拍一张就行。',
  '图中还有一条线段没数到，再试一次。',
  '抱歉，刚才我没有说清楚，我再讲一遍。',
  '我无法回答妈妈的问题，低下了头。',
  '内容空白，没有作答。',
  '没关系，我们换个问题。',
  '朗读课文三遍，请上传录音。',
  '没有提到图中的数据。',
  '同学，我们还没有学过这个内容。',
])('%j is an answer', (reply) => expect(isRefusal(reply)).toBe(false))

describe('thoughts inside an answer', () => {
  test('without their opening tag', () => {
    expect(withoutThinking('甲</think>\n\n乙')).toBe('乙')
    expect(withoutThinking('标签写作 <think>甲</think>')).toBe('标签写作 <think>甲</think>')
  })

  test.each([
    ['<think>甲</think>\n\n乙', '甲', '乙'],
    ['\n<THINK>甲<b></THINK><think>丙</think>乙 <think>', '甲<b>丙', '乙 <think>'],
    ['<p>乙</p>', '', '<p>乙</p>'],
    ['  乙', '', '  乙'],
    ['<think>甲', '甲', ''],
    ['<thi', '', '<thi'],
    ['<think>甲</think><|begin_of_box|>合格<|end_of_box|>', '甲', '合格'],
    ['3<|x|>5 <|begin', '', '3<|x|>5 <|begin'],
  ])('%j', (reply, thoughts, answer) => {
    expect(withoutThinking(reply)).toBe(answer)
    let text = ''
    let thinking = ''
    const filter = new ThinkingFilter(
      (piece) => (text += piece),
      (piece) => (thinking += piece),
    )
    for (const piece of reply) filter.add(piece)
    filter.finish()
    expect([thinking, text]).toEqual([thoughts, answer])
  })
})

// A reader that starts anew at each character would run out of the test's time.
test('hostile replies are read at once', () => {
  const length = 60_000
  const pieces =
    '"|\\"|"\\|/*|[/*|{"a":/*|//|, |{"|{"a":|["a"x|```|``` {|```html<p|[|{|\\|\\\\|\n |不|* |合格,|【|1. |匹配度|匹配度：|<p|<think>|</think|<¦begin_of_box¦>|<¦|没有图片中|如果|好的，|> |\n> |~~~|第1行|\'|“|需要我\n|"a"  |以下是'.split(
      '|',
    )
  for (const piece of pieces) {
    const text = piece.replaceAll('¦', '|').repeat(length / piece.length)
    for (const reply of [text, `{"q":"${text}"}`, `{"q":[${text}`, `<think>${text}`]) {
      findJson(reply)
      findHtml(reply)
      findVerdict(reply)
      withoutWrapping(reply)
      isRefusal(reply)
      withoutThinking(reply)
    }
  }
})
