// The homework of a pupil in the second year of middle school. Photos, transcripts, reports, marks and solutions are
// all made from these records, so that they can't contradict each other. Formulas stand between dollar signs.

export interface Exercise {
  /**
   * Drawn with its number in front, which therefore doesn't belong here. `exercisesIn` recognises
   * a question by its first 14 characters, after formulas are written out and spaces removed, so a
   * new opening changes what is found, while changes further on don't.
   */
  ask: string
  /** What the pupil wrote; empty for nothing. */
  answer: string
  /**
   * The type doesn't tie the optional fields to this, but the records keep a pattern: `ok` has no
   * reason, step or cause, `bad` has all three, and `blank` has an empty answer, a reason and a
   * step but no cause.
   */
  verdict: 'ok' | 'bad' | 'blank'
  right: string
  idea: string
  /**
   * In the order of the reasoning. Backslashes of formulas are doubled, as these are ordinary
   * strings.
   */
  steps: string[]
  /** Why it went wrong, for the pupil. */
  reason?: string
  /**
   * Plain names that nothing checks against the paper's own `points`. 平方根估算, for one, has no
   * `Point` of that name, so a lookup must cope with finding none.
   */
  points: string[]
  /** The step that failed and the cause, as the diagnosis names them. */
  step?: string
  /**
   * Left out for blank answers, where there is no work to draw a cause from.
   */
  cause?: string
}

export interface Point {
  name: string
  text: string
  /**
   * How a question tests the point. Both this and `trap` may be missing, as with 排水法测体积, which has
   * neither.
   */
  exam?: string
  trap?: string
}

/** What every piece of homework has, whatever its type. */
export interface Material {
  subject: string
  /**
   * Printed as the heading and also used to recognise the material: `materialIn` looks for titles
   * before it looks for questions, and takes the first that stands in the text. A new title should
   * therefore not be a phrase that occurs in other samples.
   */
  title: string
  /** What it practises, for the summary. */
  about: string
  points: Point[]
}

export interface Paper extends Material {
  /**
   * The outer list is the pages, the inner one the questions from top to bottom. Moving a question
   * renumbers those after it, in the drawing and in `exercisesIn` alike, since both count through
   * all pages.
   */
  pages: Exercise[][]
}

/**
 * The one paper with two pages, three questions on each, so it shows numbering that runs on: its
 * second page starts at 4. The wrong answer to question 2 has to agree with its reason: the pupil
 * took the radius 3 for the diameter and subtracted, √(49 − 9) = √40 ≈ 6.3, where √(36 + 49) = √85
 * ≈ 9.2 is right. Change a number and the answer, the right result, the steps and the reason must
 * all follow. `deskDevices` shows the first page, with answers, to the fake camera.
 */
const PYTHAGORAS: Paper = {
  subject: '数学',
  title: '八年级数学 勾股定理与实数 单元练习',
  about: '练习勾股定理：已知直角三角形的两边求第三边，用它解决立体图形里的最长线段，还考了无理数的判断',
  pages: [
    [
      {
        ask: '直角三角形的两条直角边长分别是 3 cm 和 4 cm，斜边长是多少？',
        answer: '$\\sqrt{3^2+4^2}=5$，答：5 cm',
        verdict: 'ok',
        right: '5 cm',
        idea: '用勾股定理，把两条直角边的平方相加，再开平方得到斜边。',
        steps: ['$3^2+4^2=9+16=25$', '$\\sqrt{25}=5$，所以斜边长 5 cm（勾股定理）'],
        points: ['勾股定理'],
      },
      {
        ask: '圆柱形水杯的底面半径是 3 cm，高是 7 cm。把一根吸管斜放进杯里，吸管在杯内的部分最长是多少？（精确到 0.1 cm）',
        answer: '$\\sqrt{7^2-3^2}=\\sqrt{40}\\approx 6.3$，答：6.3 cm',
        verdict: 'bad',
        right: '约 9.2 cm',
        idea: '要最长，吸管就得从杯底一侧斜靠到对面的杯口。它和底面直径、杯高围成一个直角三角形，于是想到勾股定理。',
        steps: [
          '底面直径是 $2\\times 3=6$ cm（同一个圆里，直径是半径的 2 倍）',
          '杯高与底面直径垂直，它们是两条直角边，吸管是斜边',
          '$\\sqrt{6^2+7^2}=\\sqrt{85}\\approx 9.2$ cm（勾股定理）',
        ],
        reason: '概念混淆。算式里用的是 3 而不是 6，说明把半径当成了直径；用了减法，说明把杯高当成了斜边。',
        points: ['勾股定理', '平方根估算'],
        step: '没先判断哪条边是斜边',
        cause: '直径与半径的关系没分清',
      },
      {
        ask: '在 $\\sqrt{9}$、$\\sqrt{5}$、$\\frac{22}{7}$、$\\pi$ 这四个数中，无理数有几个？',
        answer: '',
        verdict: 'blank',
        right: '2 个',
        idea: '无理数是无限不循环小数，先化简，再逐个对照这个定义。',
        steps: [
          '$\\sqrt{9}=3$ 是整数，$\\frac{22}{7}$ 是分数，都是有理数',
          '$\\sqrt{5}$ 和 $\\pi$ 是无限不循环小数，都是无理数，一共 2 个',
        ],
        reason: '可能忘了无理数的定义，也可能是时间不够；前面两题都写了过程，更像是前一种。',
        points: ['无理数的定义', '算术平方根'],
        step: '逐个判断哪些数是无理数',
      },
    ],
    [
      {
        ask: '一架 2.5 m 长的梯子斜靠在墙上，梯脚离墙 0.7 m。梯子的顶端离地面多高？',
        answer: '$\\sqrt{2.5^2-0.7^2}=2.4$，答：2.4 m',
        verdict: 'ok',
        right: '2.4 m',
        idea: '墙和地面垂直，梯子是斜边，用斜边的平方减去直角边的平方。',
        steps: ['$2.5^2-0.7^2=6.25-0.49=5.76$', '$\\sqrt{5.76}=2.4$，所以顶端离地 2.4 m（勾股定理）'],
        points: ['勾股定理'],
      },
      {
        ask: '三角形的三边长分别是 6、8、11，它是直角三角形吗？说明理由。',
        answer: '是，因为 6、8、10 是勾股数，11 差不多',
        verdict: 'bad',
        right: '不是直角三角形',
        idea: '先找最长的边，再看较短两边的平方和是不是正好等于它的平方。',
        steps: ['$6^2+8^2=36+64=100$', '$11^2=121$，$100\\ne 121$，所以不是直角三角形（勾股定理的逆定理）'],
        reason: '你记得 6、8、10 这组勾股数，很好；但逆定理要求两边正好相等，差一点也不行。',
        points: ['勾股定理的逆定理'],
        step: '没有算出最长边的平方来比较',
        cause: '把近似相等当成了相等',
      },
      {
        ask: '一个长方形的长是 12 cm，宽是 5 cm，它的对角线长是多少？',
        answer: '13 cm',
        verdict: 'ok',
        right: '13 cm',
        idea: '对角线和长、宽围成一个直角三角形，对角线是斜边。',
        steps: ['$12^2+5^2=144+25=169$', '$\\sqrt{169}=13$，所以对角线长 13 cm'],
        points: ['勾股定理'],
      },
    ],
  ],
  points: [
    {
      name: '勾股定理',
      text: '直角三角形两条直角边的平方和等于斜边的平方。',
      exam: '已知两条边的长度，求第三条边的长度',
      trap: '没看清哪条是斜边，就直接把两边的平方相加',
    },
    {
      name: '勾股定理的逆定理',
      text: '较短两边的平方和等于最长边的平方，这个三角形就是直角三角形。',
      exam: '给出三边的长度，判断是不是直角三角形',
    },
    {
      name: '圆的直径与半径',
      text: '同一个圆里，直径的长度是半径的 2 倍。',
      trap: '题目给的是半径，计算时却当成直径代入',
    },
    {
      name: '算术平方根',
      text: '一个非负数的非负平方根叫做它的算术平方根，例如 $\\sqrt{9}=3$。',
      exam: '求出边长的平方之后，开平方得到边长',
    },
    { name: '无理数', text: '无限不循环小数叫做无理数。', trap: '看到根号就当成无理数，没有先化简' },
  ],
}

/**
 * Four questions on a single page, so each gets 1310 / 4 = 327.5 units of height. The mistake in
 * question 2 is one of units: 1000 × 500 gives 500000, while 1 g/cm³ × 500 cm³ gives 500 g, which
 * is the factor of 1000 that the reason names. The formulas here also use `\text` and the spaced
 * backslash, which `byHand` turns into plain units: `$20\ \text{cm}^3$` is drawn as 20 cm³.
 */
const DENSITY: Paper = {
  subject: '物理',
  title: '八年级物理 第六章 质量与密度 课后练习',
  about: '练习密度的计算和测量：用质量和体积求密度，换算单位，还要读懂量筒的两次读数',
  pages: [
    [
      {
        ask: '一块金属的质量是 54 g，体积是 $20\\ \\text{cm}^3$，它的密度是多少？可能是什么金属？',
        answer: '$\\rho=\\frac{54}{20}=2.7\\ \\text{g/cm}^3$，是铝',
        verdict: 'ok',
        right: '2.7 g/cm³，可能是铝',
        idea: '密度等于质量除以体积，再对照密度表。',
        steps: ['$\\rho=\\frac{m}{V}=\\frac{54}{20}=2.7\\ \\text{g/cm}^3$', '查表，铝的密度是 2.7 g/cm³'],
        points: ['密度公式'],
      },
      {
        ask: '水的密度是 $1.0\\times 10^3\\ \\text{kg/m}^3$。一个容积 500 mL 的瓶子装满水，瓶里的水有多少克？',
        answer: '500000 g',
        verdict: 'bad',
        right: '500 g',
        idea: '先把单位统一，再用质量等于密度乘体积。',
        steps: ['$500\\ \\text{mL}=500\\ \\text{cm}^3$', '水的密度是 1 g/cm³，$m=1\\times 500=500$ g'],
        reason:
          '密度用了 1000，体积用了 500，两个单位不配套，结果就大了 1000 倍。一瓶水有半吨重，读一遍答案就能发现不对。',
        points: ['密度公式', '密度单位换算'],
        step: '代入前没有统一单位',
        cause: 'kg/m³ 与 g/cm³ 的换算没弄清',
      },
      {
        ask: '量筒里有 30 mL 水，放入一块石头后水面升到 48 mL。石头的体积是多少？',
        answer: '18 cm³',
        verdict: 'ok',
        right: '18 cm³',
        idea: '石头完全浸没时，水面升高的体积就是石头的体积。',
        steps: ['$48-30=18$ mL，也就是 18 cm³'],
        points: ['排水法测体积'],
      },
      {
        ask: '把一根粉笔折成两半，每一半的密度和原来相比怎样变化？为什么？',
        answer: '变成一半，因为变小了',
        verdict: 'bad',
        right: '不变。密度是物质的特性，和质量、体积无关',
        idea: '质量和体积都变成一半，它们的比值不变。',
        steps: ['质量减半，体积也减半', '$\\rho=\\frac{m}{V}$ 的比值不变，所以密度不变'],
        reason: '你说的「变小了」是质量和体积，密度看的是两者的比值。',
        points: ['密度是物质的特性'],
        step: '把质量的变化当成了密度的变化',
        cause: '没理解密度是质量与体积的比值',
      },
    ],
  ],
  points: [
    { name: '密度公式', text: '密度等于质量除以体积。', exam: '已知质量和体积，判断是什么物质' },
    {
      name: '密度单位换算',
      text: '1 g/cm³ 等于 1000 kg/m³。',
      trap: '质量用克、体积用立方米，单位没有统一就代入',
    },
    { name: '排水法测体积', text: '物体浸没后水面升高的体积，就是物体的体积。' },
    { name: '密度是物质的特性', text: '同种物质的密度不随质量和体积改变。', trap: '以为切掉一半密度也减半' },
  ],
}

/**
 * Mostly Latin text, which `wrap` breaks between words and not inside them. The last question was
 * left blank, so nothing is written on the photo, yet its answer box still has the height of one
 * line.
 */
const ENGLISH: Paper = {
  subject: '英语',
  title: 'Unit 3 Could you please clean your room? 语法练习',
  about: '练习礼貌的请求和一般过去时：用 Could you please 提出请求，再把动词变成正确的形式',
  pages: [
    [
      {
        ask: 'Could you please ______ (take) out the rubbish?',
        answer: 'take',
        verdict: 'ok',
        right: 'take',
        idea: 'Could you please 后面接动词原形。',
        steps: ['please 后面用动词原形 take'],
        points: ['Could you please 的用法'],
      },
      {
        ask: 'My mother ______ (come) over as soon as I sat down in front of the TV.',
        answer: 'comes',
        verdict: 'bad',
        right: 'came',
        idea: '后半句的 sat 是过去时，前后发生在同一段时间里。',
        steps: ['sat 是 sit 的过去式，说的是过去的事', 'come 的过去式是 came'],
        reason: '你注意到主语是第三人称单数，加了 s；但这句话讲的是过去的事，要先看时态。',
        points: ['一般过去时', '不规则动词'],
        step: '没有先找表示时间的线索',
        cause: '没从 sat 看出句子是过去时',
      },
      {
        ask: '改错：Could you please not to leave your bag here?',
        answer: '',
        verdict: 'blank',
        right: '去掉 to：Could you please not leave your bag here?',
        idea: '礼貌地请别人不要做某事，用 Could you please not 加动词原形。',
        steps: ['not 后面直接接动词原形 leave，to 是多余的'],
        reason: '可能没见过否定的请求。把 not 放在动词原形前面就好。',
        points: ['Could you please 的用法'],
        step: '写出否定形式的请求',
      },
    ],
  ],
  points: [
    {
      name: 'Could you please 的用法',
      text: '礼貌地请别人做事，后面接动词原形；否定时在动词前加 not。',
      trap: '在 please 后面多写了一个 to',
    },
    { name: '一般过去时', text: '说过去发生的事，动词用过去式。', exam: '根据句子里的时间线索填动词的形式' },
    { name: '不规则动词', text: 'come 变 came，sit 变 sat，take 变 took。' },
  ],
}

/**
 * No formulas and just two questions, so each has 655 units of height for its longer answer. The
 * second answer is wrong by count as well as by content: the pupil says twice, the right answer
 * lists four occasions.
 */
const READING: Paper = {
  subject: '语文',
  title: '八年级语文 《背影》课内阅读',
  about: '阅读《背影》里父亲买橘子的一段，练习体会动作描写，并回到原文找依据',
  pages: [
    [
      {
        ask: '「他用两手攀着上面，两脚再向上缩」，找出这句话里的动词，说说它们写出了什么。',
        answer: '攀、缩，写出父亲爬月台很吃力，也写出他对我的爱',
        verdict: 'ok',
        right: '「攀」「缩」写出父亲行动艰难，表现了他对儿子的爱',
        idea: '先圈出动作，再想是谁、在什么情形下做的。',
        steps: ['圈出「攀」「缩」', '父亲胖，月台高，动作越难，越见出爱'],
        points: ['动作描写的作用'],
      },
      {
        ask: '文中几次写到「我」的眼泪？每一次各是因为什么？',
        answer: '两次，因为很感动',
        verdict: 'bad',
        right: '四次：见到家中狼藉、望见父亲买橘子的背影、父亲混入人群、读父亲来信',
        idea: '带着问题把全文再扫一遍，找到一处就在旁边标上序号。',
        steps: ['在原文里逐处圈出「泪」字', '看每一处前面写了什么事，就是原因'],
        reason: '只凭印象作答，没有回到原文逐处找；原因也只写了感受，没写事情。',
        points: ['回到原文找依据'],
        step: '没有在原文里逐处标出',
        cause: '用感受代替了文中的事情',
      },
    ],
  ],
  points: [
    {
      name: '动作描写的作用',
      text: '连续的动词能让人看见人物怎样做，从中体会他的心情。',
      exam: '找出句中的动词，说说它们的表达效果',
    },
    {
      name: '回到原文找依据',
      text: '答案要能在原文里指出是哪一句。',
      trap: '只写自己的感受，没有写文中的事情',
    },
  ],
}

/**
 * `PAPER_LIST` takes its order from here. That order decides which paper `materialIn` tries first
 * and how the questions from several papers follow one another in `exercisesIn`.
 */
export const PAPERS = { pythagoras: PYTHAGORAS, density: DENSITY, english: ENGLISH, reading: READING }

/** A page without questions: something to copy, to learn by heart, or written by the pupil. */
export interface Sheet extends Material {
  /**
   * One entry for each paragraph; `drawSheet` wraps it and leaves a gap below. Unlike questions,
   * these lines aren't passed through `plain`, so a formula between dollar signs would be drawn
   * with its marks. That is why the sheet on functions has y = kx + b here but `$y=kx+b$` in its
   * points.
   */
  lines: string[]
  /** Written by hand rather than printed. */
  written?: boolean
}

/**
 * `satisfies` checks each sheet and still keeps the keys known to callers. Some pupil's sheets
 * contain mistakes that belong to the sample: `words` has sweap and independance among the right
 * spellings, the very words its point warns about, and the last line of `notes` breaks off in
 * mid-sentence. Tidying them up would change what there is to find.
 */
export const SHEETS = {
  spring: {
    subject: '语文',
    title: '春（节选）',
    about: '背诵《春》的开头三段，抓住「盼春」和「绘春」的顺序',
    points: [
      { name: '反复', text: '「盼望着，盼望着」把同样的词连说两遍，写出心情急切。' },
      {
        name: '拟人',
        text: '「春天的脚步近了」把春天当成人来写，读起来亲切。',
        trap: '只说用了拟人，没说好在哪里',
      },
    ],
    lines: [
      '朱自清',
      '盼望着，盼望着，东风来了，春天的脚步近了。',
      '一切都像刚睡醒的样子，欣欣然张开了眼。山朗润起来了，水涨起来了，太阳的脸红起来了。',
      '小草偷偷地从土里钻出来，嫩嫩的，绿绿的。园子里，田野里，瞧去，一大片一大片满是的。坐着，躺着，打两个滚，踢几脚球，赛几趟跑，捉几回迷藏。风轻悄悄的，草软绵绵的。',
    ],
  },
  words: {
    subject: '英语',
    title: 'Unit 3 单词抄写（每个三遍）',
    about: '抄写 Unit 3 的六个单词，记住拼写和意思',
    points: [{ name: '易错拼写', text: 'sweep 中间是两个 e；independence 的结尾是 -ence，不是 -ance。' }],
    written: true,
    lines: [
      'rubbish 垃圾　rubbish　rubbish　rubbish',
      'fold 折叠　fold　fold　fold',
      'sweep 扫　sweep　sweap　sweep',
      'neither 也不　neither　neither　neither',
      'borrow 借入　borrow　borrow　borrow',
      'independence 独立　independence　independance',
    ],
  },
  essay: {
    subject: '语文',
    title: '那把伞',
    about: '写一件让你感到温暖的小事，用细节代替直接抒情',
    points: [
      { name: '细节描写', text: '把一个动作或一样东西写清楚，感情就在里面了。', trap: '直接写「我很感动」' },
    ],
    written: true,
    lines: [
      '放学的时候，雨下得很大。我站在校门口，急燥地跺着脚。',
      '远远地，我看见外婆撑着那把旧伞走过来。她把伞递到我头上，说：「走吧，饭热着呢。」',
      '一路上，伞总是往我这边歪。到家我才发现，外婆的右肩湿了一大片。',
      '那天晚上我写作业写到很晚，窗外的雨还没有停。我忽然觉得，那把旧伞比什么都暖和。',
    ],
  },
  notes: {
    subject: '语文',
    title: '《海底两万里》第三章 阅读笔记',
    about: '读《海底两万里》第三章，摘抄好句并写下感想',
    points: [{ name: '有依据的感想', text: '先写从哪一句想到的，再写自己的想法。' }],
    written: true,
    lines: [
      '摘抄：「大海就是一切。它覆盖了地球表面的十分之七。」（第 68 页）',
      '摘抄：「在这里，我不承认有什么主子，在这里我是自由的。」（第 70 页）',
      '感想：尼摩船长离开陆地，是因为他在海里才觉得自由。',
      '感想：他对人很冷淡，可是救人的时候',
    ],
  },
  functions: {
    subject: '数学',
    title: '19.2 一次函数（课本第 90 页）',
    about: '预习一次函数：从登山时气温的变化，认识 $y=kx+b$ 这样的关系',
    points: [
      {
        name: '一次函数',
        text: '形如 $y=kx+b$（$k$、$b$ 是常数，$k\\ne 0$）的函数叫做一次函数。',
        exam: '判断一个式子是不是一次函数',
        trap: '忘了 $k\\ne 0$ 这个条件',
      },
      { name: '正比例函数', text: '当 $b=0$ 时，$y=kx$ 是正比例函数，它是一次函数的特殊情形。' },
    ],
    lines: [
      '某登山队大本营所在地的气温为 5 ℃，海拔每升高 1 km 气温下降 6 ℃。登山队员由大本营向上登高 x km 时，他们所在位置的气温是 y ℃。',
      '试用函数解析式表示 y 与 x 的关系：y = 5 − 6x',
      '一般地，形如 y = kx + b（k，b 是常数，k ≠ 0）的函数，叫做一次函数。',
      '思考：当 b = 0 时，它是什么函数？',
    ],
  },
  sprouts: {
    subject: '生物',
    title: '绿豆发芽观察记录',
    about: '连续三天观察绿豆发芽，把看到的变化记下来',
    points: [{ name: '种子萌发的条件', text: '种子萌发需要适宜的温度、一定的水分和充足的空气。' }],
    written: true,
    lines: [
      '第 1 天：泡水一夜，豆子胖了一圈，皮裂开一条缝。',
      '第 2 天：长出白色的小尖，约 0.5 cm。',
      '第 3 天：小尖弯成钩子，最长的 2 cm。放在窗边的比柜子里的绿。',
    ],
  },
} satisfies Record<string, Sheet>
