/**
 * Builds three fenced HTML replies about right triangles, as flash cards, cloze lines and a quiz,
 * out of small string helpers. Each helper returns its text without a trailing line break; the
 * exported constants join the pieces inside one section and hand it to reply, which adds the
 * shared opening and the fence. No helper escapes its input, so a text that ends up in an
 * attribute must not hold a double quote. The strings are built once, as the module loads, so the
 * helpers have to stand above the constants that call them.
 */
const FENCE = '```'

/** The two lines that open every workbench reply; the three replies of one level share the title. */
const OPENING = String.raw`<!-- 覆盖清单：1）勾股定理 2）用勾股定理求边长 3）圆的直径与半径 4）算术平方根 5）无理数 -->
<h1 class="pw-title">数学 · 勾股定理 · 边学边练工作台</h1>`

/**
 * Takes a whole section, its own tags included. The \n here are real line breaks, while
 * backslashes inside the section survive, because an interpolated value is not read for escapes
 * again.
 */
const reply = (section: string) => `${FENCE}html\n${OPENING}\n${section}\n${FENCE}`

/**
 * Both texts go in as they are, so a back with a formula must arrive with its backslashes intact;
 * that is why those calls use String.raw and the others plain quotes.
 */
const card = (front: string, back: string) =>
  `  <div class="fc-card">\n    <div class="fc-front">${front}</div>\n    <div class="fc-back">${back}</div>\n  </div>`

/**
 * The cards cover the five points that OPENING lists, as do the cloze and quiz replies, so a
 * change to that list touches all three. The index gives this string to both practiceFlash and
 * practiceMapFlash, and it has to suit both.
 */
export const PRACTICE_FLASH_REPLY = reply(
  [
    '<section class="pw-sec" id="flashcards">',
    card(
      '勾股定理说的是什么？',
      String.raw`直角三角形中，两条直角边的平方和等于斜边的平方。设两条直角边长为 $a$、$b$，斜边长为 $c$，就是 $a^2+b^2=c^2$。只有直角三角形才能用，用之前先找到直角。`,
    ),
    card(
      '哪条边是斜边？',
      '直角所对的边叫斜边，它是直角三角形里最长的一条边。另外两条夹着直角的边叫直角边。先找直角，再找它对面的边，就不会认错。',
    ),
    card(
      '知道两条直角边，怎样求斜边？',
      String.raw`先把两条直角边各自平方再相加，然后开平方。例如直角边长是 3 和 4，斜边长是 $\sqrt{3^2+4^2}=5$。别忘了最后一步开平方。`,
    ),
    card(
      '知道斜边和一条直角边，怎样求另一条？',
      String.raw`用斜边的平方减去已知直角边的平方，再开平方。例如斜边长是 13，一条直角边长是 5，另一条就是 $\sqrt{13^2-5^2}=12$。这里是相减，不是相加。`,
    ),
    card(
      '什么是勾股数？',
      '能成为直角三角形三条边长的三个正整数，叫做一组勾股数。常见的有 3、4、5，还有 5、12、13 和 8、15、17。每个数都乘同一个正整数，得到的仍是勾股数。',
    ),
    card(
      '怎样用边长判断直角三角形？',
      '先找出最长的边，再看较短两边的平方和是否等于最长边的平方。相等就是直角三角形，最长边所对的角是直角。这叫勾股定理的逆定理。',
    ),
    card(
      '圆的直径和半径有什么关系？',
      String.raw`同一个圆里，直径是半径的 2 倍，写成 $d=2r$。半径是 3 厘米，直径就是 6 厘米。做题先看清题目给的是哪一个。`,
    ),
    card(
      '什么是算术平方根？',
      String.raw`一个非负数的非负平方根，叫做它的算术平方根。例如 9 的算术平方根是 3，写成 $\sqrt{9}=3$。边长不会是负数，所以求边长时取算术平方根。`,
    ),
    card(
      '平方根和算术平方根有什么区别？',
      '正数有两个平方根，一正一负；算术平方根只有一个，就是其中的正数。例如 9 的平方根是 3 和 −3，算术平方根只有 3。',
    ),
    card(
      '怎样估算一个平方根的大小？',
      String.raw`找两个相邻整数的平方，把被开方数夹在中间。例如 85 在 81 和 100 之间，所以 $\sqrt{85}$ 在 9 和 10 之间。要更精确，就再试一位小数。`,
    ),
    card(
      '什么是无理数？',
      String.raw`无限不循环小数叫做无理数。常见的有开方开不尽的数，如 $\sqrt{5}$，还有圆周率 $\pi$。带根号的数不一定是无理数，$\sqrt{9}$ 就等于 3。`,
    ),
    card(
      '分数是无理数吗？',
      String.raw`不是，分数都是有理数。$\frac{22}{7}$ 化成小数虽然无限，却是循环的。它只是圆周率的近似值，不等于圆周率。`,
    ),
    '</section>',
  ].join('\n'),
)

/**
 * The text may already hold mask spans, so it is inserted as markup.
 */
const line = (text: string) => `    <p class="cloze-line">${text}</p>`
/**
 * The answer goes only into data-answer and the span stays empty: mask('13') leaves a gap with no
 * visible 13.
 */
const mask = (answer: string) => `<span class="mask" data-answer="${answer}"></span>`
/**
 * The kind becomes the class prefix, cloze-group or quiz-group, which lets both replies share this
 * helper. Parts must bring their own indentation, as line and question do.
 */
const group = (kind: string, title: string, ...parts: string[]) =>
  `  <div class="${kind}-group" data-title="${title}">\n${parts.join('\n')}\n  </div>`

/**
 * Four groups cover five points: the last one takes both square roots and irrational numbers.
 * Masked numbers must follow from their sentence, as legs 5 and 12 give 13 because 25 + 144 = 169.
 * String.raw still evaluates the mask calls inside its template.
 */
export const PRACTICE_CLOZE_REPLY = reply(
  [
    '<section class="pw-sec" id="cloze">',
    group(
      'cloze',
      '第一组：勾股定理',
      line(`直角三角形两条直角边的${mask('平方和')}，等于${mask('斜边的平方')}。`),
      line(`直角所对的边叫做${mask('斜边')}，它是三条边里${mask('最长')}的一条。`),
    ),
    group(
      'cloze',
      '第二组：用勾股定理求边长',
      line(`求斜边时，先把两条直角边的平方${mask('相加')}，再${mask('开平方')}。`),
      line(`求直角边时，用斜边的平方${mask('减去')}另一条直角边的平方。`),
      line(`直角边长是 5 和 12，斜边长是${mask('13')}。`),
    ),
    group(
      'cloze',
      '第三组：圆的直径与半径',
      line(`同一个圆里，直径是半径的${mask('2 倍')}。`),
      line(`半径是 3 厘米的圆，直径是${mask('6 厘米')}。`),
    ),
    group(
      'cloze',
      '第四组：平方根与无理数',
      line(`一个非负数的${mask('非负平方根')}，叫做它的算术平方根。`),
      line(`无限${mask('不循环')}小数叫做无理数，开方${mask('开不尽')}的数是无理数。`),
      line(String.raw`$\sqrt{9}$ 等于${mask('整数 3')}，所以它是${mask('有理数')}。`),
    ),
    '</section>',
  ].join('\n'),
)

/**
 * One quiz item before it becomes markup. In a choice item the answer repeats the full text of the
 * right option, not its letter or position.
 */
type Question = {
  /**
   * Only written to data-type; question() does not branch on it.
   */
  type: 'choice' | 'fill' | 'short'
  /**
   * In fill items a | separates either the answers of several blanks, as 13|34 for diagonal and
   * perimeter, or two wordings for one blank, as 2|两. The number of ____ gaps in the text shows
   * which is meant.
   */
  answer: string
  text: string
  /**
   * Short items give the scoring points here (得分点), the other types a worked explanation (解析).
   */
  explain: string
  options?: string[]
}

/**
 * Spreading an empty array adds no line, so an item without options gets no q-opts row and no
 * blank line in its place. The test is for presence: an empty options list would still produce an
 * empty row.
 */
const question = ({ type, answer, text, explain, options }: Question) =>
  [
    `    <div class="q" data-type="${type}" data-answer="${answer}">`,
    `      <p class="q-text">${text}</p>`,
    ...(options
      ? [`      <div class="q-opts">${options.map((o) => `<label>${o}</label>`).join('')}</div>`]
      : []),
    `      <div class="q-explain">${explain}</div>`,
    '    </div>',
  ].join('\n')

/**
 * Each group mixes choice, fill and short items. Where an option holds a formula, the answer needs
 * String.raw too, or \sqrt{5} would lose its backslash and no longer equal its option. Numbers are
 * tied to the explanation: radius 3 and height 8 give 6² + 8² = 100, hence 10.
 */
export const PRACTICE_QUIZ_REPLY = reply(
  [
    '<section class="pw-sec" id="quiz">',
    group(
      'quiz',
      '第一组：勾股定理',
      question({
        type: 'choice',
        text: '直角三角形中，最长的一条边是哪一条？',
        options: ['斜边', '较长的直角边', '较短的直角边', '任意一条边'],
        answer: '斜边',
        explain: '解析：直角是三角形里最大的角，大角对大边，所以直角所对的斜边最长。',
      }),
      question({
        type: 'fill',
        text: '直角三角形两条直角边长分别是 6 和 8，斜边长是____。',
        answer: '10',
        explain: String.raw`解析：$\sqrt{6^2+8^2}=\sqrt{100}=10$。`,
      }),
      question({
        type: 'short',
        text: '使用勾股定理之前，要先确认三角形满足什么条件？',
        answer: '有一个直角',
        explain: '得分点：说出三角形中有一个角是直角。只说出三条边的长度不得分。',
      }),
      question({
        type: 'fill',
        text: '三条边长是 3、4、5 的三角形是____三角形。',
        answer: '直角',
        explain: '解析：9 加 16 等于 25，较短两边的平方和等于最长边的平方。',
      }),
    ),
    group(
      'quiz',
      '第二组：用勾股定理求边长',
      question({
        type: 'choice',
        text: '直角三角形的斜边长是 13，一条直角边长是 5，另一条直角边长是多少？',
        options: ['8', '12', '14', '18'],
        answer: '12',
        explain: String.raw`解析：$\sqrt{13^2-5^2}=\sqrt{144}=12$，求直角边用减法。`,
      }),
      question({
        type: 'fill',
        text: '一架 5 米长的梯子斜靠在墙上，梯脚离墙 3 米，梯子顶端离地____米。',
        answer: '4',
        explain: '解析：墙和地面垂直，梯子是斜边，25 减 9 等于 16，开平方得 4。',
      }),
      question({
        type: 'fill',
        text: '一个长 12、宽 5 的长方形，对角线长____，周长是____。',
        answer: '13|34',
        explain:
          '解析：对角线和长、宽组成直角三角形，144 加 25 等于 169，开平方得 13；周长是长与宽之和的 2 倍。',
      }),
      question({
        type: 'short',
        text: '已知直角三角形的两条边长是 3 和 4，为什么第三条边不一定是 5？',
        answer: '4 可能是斜边',
        explain: '得分点：题目没有说明 3 和 4 都是直角边，长为 4 的边也可能是斜边。',
      }),
    ),
    group(
      'quiz',
      '第三组：圆的直径与半径',
      question({
        type: 'fill',
        text: '一个圆的半径是 4 厘米，它的直径是____厘米。',
        answer: '8',
        explain: '解析：直径是半径的 2 倍。',
      }),
      question({
        type: 'choice',
        text: '圆柱形水杯的底面半径是 3 厘米，高是 8 厘米，杯内最长的斜线是多少厘米？',
        options: ['8', '10', '11', '14'],
        answer: '10',
        explain: '解析：底面直径 6 厘米、高 8 厘米和斜线组成直角三角形，36 加 64 等于 100，开平方得 10。',
      }),
      question({
        type: 'short',
        text: '求圆柱内最长的斜线时，直角三角形的两条直角边是什么？',
        answer: '底面直径和高',
        explain: '得分点：说出底面直径和高。写成底面半径不得分。',
      }),
    ),
    group(
      'quiz',
      '第四组：平方根与无理数',
      question({
        type: 'fill',
        text: '一个正数有____个平方根。',
        answer: '2|两',
        explain: '解析：正数的平方根一正一负，例如 9 的平方根是 3 和 −3。',
      }),
      question({
        type: 'choice',
        text: '下面哪个数是无理数？',
        options: [String.raw`$\sqrt{4}$`, String.raw`$\sqrt{5}$`, String.raw`$\frac{22}{7}$`, '3.14'],
        answer: String.raw`$\sqrt{5}$`,
        explain: '解析：5 开方开不尽，写成小数是无限不循环的。',
      }),
      question({
        type: 'fill',
        text: String.raw`$\sqrt{85}$ 在两个相邻整数____和____之间。`,
        answer: '9|10',
        explain: '解析：9 的平方是 81，10 的平方是 100，85 在它们中间。',
      }),
      question({
        type: 'short',
        text: '带根号的数都是无理数吗？',
        answer: '不都是',
        explain: String.raw`得分点：举出一个能开尽的例子，如 $\sqrt{9}=3$ 是有理数。`,
      }),
    ),
    '</section>',
  ].join('\n'),
)
