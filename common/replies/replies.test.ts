import { describe, expect, test } from 'vitest'
import { fencedBlocks, findHtml } from './blocks'
import { findJson, readJson } from './json'
import { labelledParts } from './labels'
import { plainLines } from './lines'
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
  [
    'escaped line breaks between its tags',
    `${F}html\n<p>1</p>\\n<p>2</p>\n${F}`,
    '<p>1</p>\n<p>2</p>',
    false,
  ],
  ['an offer instead of its end', `${F}html\n<p>1</p>\n\n需要我把错题整理成练习吗？`, '<p>1</p>', false],
  ['a block that never ends', `${F}html\n<h2>1</h2>`, '<h2>1</h2>', true],
  ['a next block that has only begun', `${F}html\n<h2>1</h2>\n${F}\n${F}html\n`, '<h2>1</h2>', true],
  ['the same block twice', `${F}html\n<p>1</p>\n${F}\n\n${F}html\n<p>1</p>\n${F}`, '<p>1</p>', false],
  ['a new block before the end', `${F}html\n<p>1</p>\n${F}html\n<p>2</p>\n${F}`, '<p>1</p>\n<p>2</p>', false],
  ['a fence without a tag', `${F}\n<p>1</p>\n${F}`, '<p>1</p>', false],
  [
    'praise in waves',
    `${F}html\n<p>真棒~~~</p>\n~~~\n<p>2</p>\n${F}`,
    '<p>真棒~~~</p>\n~~~\n<p>2</p>',
    false,
  ],
  [
    'JSON around it',
    `${F}json\n${JSON.stringify({ title: '讲评', pages: [{ html: PAGE }, { html: '<p>2</p>' }] })}\n${F}`,
    `${PAGE}\n<p>2</p>`,
    false,
  ],
  ['quotes around it', JSON.stringify(PAGE), PAGE, false],
  ['JSON that breaks off', `好的：${JSON.stringify({ html: PAGE }).slice(0, -2)}`, PAGE, true],
  ['words around it', '好的：<!DOCTYPE html><p>1</p>请查收', '<!DOCTYPE html><p>1</p>', false],
])('HTML with %s', (_name, reply, html, isCut) => expect(findHtml(reply)).toEqual({ html, isCut }))

test('a refusal holds no HTML', () => {
  expect(findHtml('抱歉，我无法完成')).toBeNull()
  expect(findHtml(`${F}html\n抱歉 x<3\n${F}`)).toBeNull()
  expect(fencedBlocks(`${F}markmap\n- 力\n${F}`)).toEqual([
    { language: 'markmap', text: '- 力', isClosed: true },
  ])
})

test.each([
  '匹配度：九成\n内容评价：很好',
  '好的。\n**匹配度：** 九成\n**内容评价**：很好',
  '1. 匹配度：九成\n2. 内容评价：很好',
  '【匹配度】九成\n【内容评价】很好',
  '【匹配度】：九成【内容评价】：很好',
  '匹配度：九成 内容评价：很好',
  '### 匹配度\n九成\n\n### 内容评价\n很好',
  '- **匹配度**: 九成\n- **内容评价**: 很好',
  '| 项目 | 说明 |\n|---|---|\n| 匹配度 | 九成 |\n| 内容评价 | 很好 |',
])('labels in %j', (text) => {
  const parts = labelledParts(text, ['匹配度', '内容评价']).filter(({ label }) => label)
  expect(parts).toEqual([
    { label: '匹配度', text: '九成' },
    { label: '内容评价', text: '很好' },
  ])
})

test('a name inside a sentence is no label', () => {
  expect(labelledParts('他的匹配度很高，匹配度 九成', ['匹配度'])).toEqual([
    { label: '', text: '他的匹配度很高，匹配度 九成' },
  ])
})

test.each([
  ['【对】没错', 'right', '没错'],
  ['**[对]**', 'right', ''],
  ['### 批改结果\n合格\n思路清楚', 'right', '思路清楚'],
  ['批改结果：**合格**', 'right', ''],
  ['正确', 'right', ''],
  ['✅ 正确！很好', 'right', '很好'],
  ['答对了。', 'right', ''],
  ['不合格。少了一步', 'wrong', '少了一步'],
  ['好的，我来看看。\n【错】应该是 3', 'wrong', '应该是 3'],
  ['不太合格', 'wrong', ''],
  ['正确答案是 3', null, ''],
  ['对不起，我看不到', null, ''],
  ['你的对数算得很好', null, ''],
  ['', null, ''],
  ['部分正确\n差单位', 'wrong', '差单位'],
  ['你说得对，先通分。\n不合格', 'wrong', '你说得对，先通分。'],
  ['没答对，应该是 3', 'wrong', '应该是 3'],
  ['你的回答是正确的。', 'right', ''],
  ['1. 判定：錯\n2. 说明', 'wrong', '2. 说明'],
  ['{"is_correct": false, "reason": "差单位"}', 'wrong', '差单位'],
  ['答案是对，你写了错。', null, ''],
  ['正确答案：对', null, ''],
  ['第一步：正确，第二步：错误', null, ''],
  ['不合格（没有写完）', 'wrong', '（没有写完）'],
  ['不合格\n等等…更正：合格', 'right', ''],
  ['合格\n不对，我再看看：他写的是 9。所以是不合格。', 'wrong', '不对，我再看看：他写的是 9。'],
  ['回答正确，但没说理由，所以不合格。', 'wrong', '回答正确，但没说理由'],
  ['基本正确，但多写了一个字。\n[错]', 'wrong', '基本正确，但多写了一个字。'],
  ['回答正确，不过少了单位。', null, ''],
  ['回答正确。\n但是少了单位。', null, ''],
  ['答案正确，过程错误。', null, ''],
  ['合格，不过下次写上单位。', 'right', '不过下次写上单位。'],
  ['学生答非所问，不合格。', 'wrong', '学生答非所问'],
  ['如果写上单位，就合格了。', null, ''],
  ['不合格\n1. 正确\n2. 错误\n3. 正确', 'wrong', '1. 正确\n2. 错误\n3. 正确'],
  [
    '不合格\n请再检查一遍。加上“因为”，这一步才算正确。',
    'wrong',
    '请再检查一遍。加上“因为”，这一步才算正确。',
  ],
  ['合格\n很多人以为 0 是正数，其实是错误的。', 'right', '很多人以为 0 是正数，其实是错误的。'],
  ['基本合格，但少了单位。', null, ''],
  ['如果写上单位，算合格。', null, ''],
  ['不合格\n我再算一遍：得 12。\n合格，他写对了。', 'right', '他写对了。'],
  ['回答正确。\n结论：错误', 'wrong', '回答正确。'],
  ['是否合格：否', 'wrong', ''],
  ['答：合格', 'right', ''],
  ['我判合格。', 'right', ''],
  ['不合格。哦不，合格', 'right', '不合格。哦不'],
  ['合格。哦不，不合格，单位写错了。', 'wrong', '单位写错了。'],
  ['[对] 真空不能传声，所以错误。', 'right', '真空不能传声，所以错误。'],
  ['[对]\n光速比声速快，所以判断为错误。', 'right', '光速比声速快，所以判断为错误。'],
  ['[错]\n再想想：一个数乘 0 还是 0，所以对。', 'wrong', '再想想：一个数乘 0 还是 0，所以对。'],
  ['[错] 等等，我再看看，他写的是 12，所以是对的。', 'right', '[错] 等等，我再看看，他写的是 12'],
  ['没关系，[错] 应该是 went。', 'wrong', '应该是 went。'],
  ['合格\n说明：斜边说对了。', 'right', '斜边说对了。'],
  ['没关系，这一问先判不合格。\n先找单位“1”。', 'wrong', '先找单位“1”。'],
  ['不合格\n我改判一下，这题算合格', 'right', ''],
  ['合格\n核对之后，以这次为准：不合格', 'wrong', ''],
  ['[错]\n我弄反了，应该是[对]。', 'right', '我弄反了'],
  ['不合格\n最后判定为合格，意思是一样的。', 'right', '意思是一样的。'],
  ['不合格\n✅ 刚才你顺序对了。', 'wrong', '✅ 刚才你顺序对了。'],
  ['合格\n❌ 最终答语少了句号，不扣分。', 'right', '❌ 最终答语少了句号，不扣分。'],
  ['不合格\n做对的：读音。', 'wrong', '做对的：读音。'],
])('the verdict of %j', (reply, verdict, rest) => {
  expect(findVerdict(reply)).toEqual(verdict && { verdict, rest })
})

test.each([
  '合格\n不对，应该等于 15。',
  '[错] 回答正确。',
  '[对]\n很遗憾，答错了。',
  '[对] 不对，应该等于 24。',
])('%j contradicts itself', (reply) => expect(findVerdict(reply)).toMatchObject({ isContrary: true }))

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

test.each([
  '春眠不觉晓',
  '以下是图片中的正文内容：\n春眠不觉晓',
  '以下是图片中的正文内容：春眠不觉晓',
  '好的，这是为您整理的全文：\n\n春眠不觉晓',
  '**识别结果：**\n春眠不觉晓',
  `好的，以下是图片中的文字：\n\n${F}text\n春眠不觉晓\n${F}\n\n希望对你有帮助！`,
  `${F}text\n春眠不觉晓`,
  '好的！\n图片内容如下：\n---\n春眠不觉晓\n\n如果还有其他图片，请随时告诉我。',
  'Here is the text from the image:\n\n春眠不觉晓',
  '### 图片内容转写\n\n春眠不觉晓\n\n---\n\n（注：已忽略手写批注。）',
  '春眠不觉晓\n\n需要的话，我可以：\n- 翻译全文\n- 出几道练习题',
  // Its line breaks came escaped.
  '春眠不觉晓\\n\\n需要我帮你翻译吗？',
])('the text in %j', (reply) => expect(withoutWrapping(reply)).toBe('春眠不觉晓'))

test.each([
  '图书馆里，老师说：安静',
  '好的作品，人人爱看。',
  '下面是某同学的答案：3',
  '实验结果如下：甲',
  '以下是小明整理的资料，请回答问题：\n1. 甲',
  '好的，”他说：“走吧。”',
  '下面是我的家：一座小屋',
  '好，我们走。\n他说：走吧。',
  `甲\n${F}js\n1\n${F}\n乙`,
  '收到！\n“老班长”敬了个礼。',
  '老师说：\n如果你还有问题，随时问我。',
  'Here is the answer: yes.',
  'print("第一行\\n第二行")',
  '班级通知\n\n如果你想当图书小管理员，请告诉我。',
  '我正在整理书包，妈妈走过来说：“快点！”',
  '我来整理一下思路：先算单价。',
  '好的，下面这一处可以再想想：为什么下雨？',
  '当然，图片里的信息你都用上了：草、花和风。',
  '没问题，我来说两句：起因、经过、结果。',
])('%j is no politeness', (text) => expect(withoutWrapping(text)).toBe(text))

const POEM = '静夜思\n[唐] 李白\n床前明月光，\n疑是地上霜。\n举头望明月，\n低头思故乡。'
test.each([
  '需要我帮你翻译吗？',
  '要不要我再出几道题？',
  '希望对你有帮助！',
  '如果还有不懂的地方随时问我',
  '还需要其他帮助吗？',
  '如果需要答案，请告诉我。',
  '照片右下角有点模糊，建议重新拍一张更清晰的。',
  '以上就是图片中的全部文字，请核对。',
  '**加油，你一定能背下来！需要我陪你练吗？😊**',
  '（注：图片左侧被裁切，个别字为推测。）',
  'Would you like me to translate it?',
  '如果需要注释和译文，我也可以提供。',
  '以上内容根据图片整理，如有出入，请以课本为准。',
])('%j below a poem is no line of it', (offer) => {
  expect(withoutWrapping(`${POEM}\n\n${offer}`)).toBe(POEM)
  expect(withoutWrapping(`${POEM}\n${offer}`)).toBe(POEM)
})

test.each([
  ['麻屋子，红帐子，里面住着个白胖子。', '如果你知道答案，请告诉我。'],
  ['小丽：\n你问我怎样学好英语，我每天都读课文。', '希望对你有帮助！'],
  ['亲爱的小雨：\n你好！', '如果还有不懂的地方随时问我'],
  ['教你养绿萝\n三天浇一次水就够了。', '希望对你有帮助！'],
  ['小雨点，你别急，', '要不要我给你撑把伞？'],
  ['小熊看见了，跑过来说：', '需要我帮你翻译吗？'],
  ['失物招领\n拾到水杯一个。', '如果是你丢的，请随时联系我。'],
  ['1. 3×5=', '还有其他方法吗？请写出来。'],
  ['1. 3×5=', '一张存储卡已经拍了 80 张照片，还可以再拍多少张？'],
  ['照样子写句子。', '________'],
  ['读课文，想一想。', '如果有错误，请指出并改正。'],
  ['读课文，想一想。', '你想对作者说些什么？'],
  ['妈妈每天都陪我写作业。', '妈妈，如果您累了，我可以给您捶捶背。'],
  ['那天，天空很蓝。', '我把这首诗背给奶奶听，奶奶笑了。'],
  ['那天，我只得了七十八分。', '如果我能再认真检查一遍，就不会丢分了。'],
  ['妈妈说，先写完再玩。', '如果作业写完了，我可以看一集动画片。'],
  ['小猴子丢了玉米，又丢了桃子。', '这幅图片告诉我们，做事要专心。'],
  ['老师弯下腰来。', '“需要我帮你检查作业吗？”'],
  ['翻译句子', '1. 如果你需要帮助，请告诉我。'],
  ['看图写话', '请根据图片告诉我，小猫在做什么。'],
  ['图上有五只羊。', '如果图片里少了一只羊，请告诉我还剩几只。'],
  ['第一空对了。', '前半句错了…还有哪里不明白，随时问我。'],
  ['甲\n\n## 二、建议', '请重新拍一张清楚的照片，老师再帮你看看最后两行。'],
  ['I am a nurse.', 'If you have any questions, please ask me.'],
  ['A: Good morning.', 'B: Would you like me to help you?'],
])('a text that begins with %j ends in its own %j', (body, end) => {
  for (const text of [`${body}\n\n${end}`, `${body}\n${end}`]) expect(withoutWrapping(text)).toBe(text)
})

test.each([
  ['抱歉，我无法查看这张图片', true],
  ['很抱歉，图片太模糊，我看不清上面的文字。', true],
  ['I’m sorry, I can’t help with that.', true],
  ['抱歉，我无法完成', true],
  ['抱歉，我看不清这张照片', true],
  ['你好，这个问题我暂时无法回答，让我们换个话题再聊聊吧。', true],
  ['抱歉，這張圖片太模糊，我無法辨識內容。', true],
  ['由于照片模糊，无法识别其中的文字。请重新拍一张。', true],
  ['对不起，妈妈，我错了。', false],
  ['对不起，老师，我没能完成作业。\n老师笑了。', false],
  ['I cannot find my picture.\nIs it on the desk?', false],
  ['图片无法说明的问题有两个。\n1. 谁来了？', false],
  ['对不起，妈妈，我不能再玩游戏了。', false],
  ['1. 抱歉的近义词是？', false],
  ['未识别到有效文字内容。', true],
  ['无法识别图片内容', true],
  ['（图片中无文字内容）', true],
  ['我还没学习如何回答这个问题，您可以问我其它问题。', true],
  ['没有发现漏抄的内容。继续保持，建议写慢一点。', false],
  ['我还没学会回答这个问题，老师就点了我的名字。', false],
  ['没有内容的信', false],
  ['我这边打不开这张图片，麻烦您再发一次', true],
  ['照片太暗了，没法看清', true],
  ['系统繁忙，请稍后再试', true],
  ['对不起，图片加载失败。您可以尝试：\n1. 重新上传图片\n2. 检查网络', true],
  ['抱歉，由于版权限制，我不能提供《背影》的全文。', true],
  ['I don’t see any image attached. Please upload the photo again.', true],
  ['请提供需要转写的作业照片，我会帮您逐字转写。', true],
  ['There is no text in this image.', true],
  ['碑上的文字已经看不清了。', false],
  ['I have no pictures.', false],
  ['抱歉 遗憾 无法 模糊', false],
  ['（照片左上角有些模糊）\n请把下面的句子改成问句。', false],
  ['（照片左上角有些模糊）', false],
  ['我没能完成老师布置的任务。', false],
  ['你说照片里的字看不清，这个提醒很好。可以先问问同桌。', false],
  ['目前还不能确定是粗心还是没懂。建议让孩子把那道题再讲一遍。', false],
  ['照片上的人已经看不清了。请让我讲讲他的故事。', false],
  ['网页打不开时，可以先检查网络。', false],
  ['照片太暗，看不清时应该怎样拍？', false],
  ['图片无法显示的原因有（    ）。', false],
  ['Please don’t open the file.', false],
  ['抱歉哈，图片没刷出来。', true],
  ['今天的使用次数已经用完啦，明天见！', true],
  ['You exceeded your current quota, please check your plan and billing details.', true],
  ['有一处错误，请再检查一遍。', false],
  ['你没有听清题目的要求，再听一遍吧。', false],
  ['本周没有背诵任务。', false],
  ['作业请拍清楚，反光的重新拍。', false],
  ['Can you see the picture? No, I can’t.', false],
  ['Too many requests, something went wrong.', true],
  ['There are many pictures.', false],
  ['Read the text and find the wrong words.', false],
])('%j refuses: %s', (reply, refuses) => expect(isRefusal(reply)).toBe(refuses))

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
      labelledParts(reply, ['匹配度', '内容评价'])
      findVerdict(reply)
      withoutWrapping(reply)
      isRefusal(reply)
      withoutThinking(reply)
    }
  }
})

test('signs of a comparison are no tags of a short reply', () => {
  expect(plainLines('a<b 时误写 a>b')).toEqual(['a<b 时误写 a>b'])
  expect(plainLines('<p>a<b 时</p><p>误写 a>b</p>').filter(Boolean)).toEqual(['a<b 时', '误写 a>b'])
})
