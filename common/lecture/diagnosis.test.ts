/*
 * Pins down how the diagnosis line of a report is read into points, combination, step and cause,
 * and how that line is taken off the body again. The first table varies whole lines; the later
 * ones mostly vary a single field and compare what is parsed from it, so that separators, vague
 * words and formulas are tried apart. One test gets its bodies from parseLectureSections, which
 * checks the reader on the text that a report hands to it.
 */
import { describe, expect, test } from 'vitest'
import { parseLectureDiagnosis, stripLectureDiagnosis } from './diagnosis'
import { parseLectureSections } from './report'

describe('the diagnosis line', () => {
  // Each case below names just the fields that differ from this one; a line without usable values
  // still gives the whole record, ver included.
  const empty = { kp: [], combo: '', step: '', cause: '', ver: 1 }

  // Five names in one case come to four different ones, of which DIAG_POINTS_MAX keeps three; the
  // combo stays because more than one point was found. With 电功 it is the other way round: a sum,
  // 其他, a single character and 粗心大意 fall away, and beside one point a combo that is no sum is
  // dropped too. 可能的原因 ends a step only when its colon follows.
  test.each([
    [
      '可能的原因：粗心。知识点诊断：知识点=分数加法；通分｜组合=分数加法＋通分｜错步=找公分母｜错因=最小公倍数求错',
      { kp: ['分数加法', '通分'], combo: '分数加法＋通分', step: '找公分母', cause: '最小公倍数求错' },
    ],
    ['知识点诊断：知识点=暂未细分到具体知识点｜组合=｜错步=暂未细分到具体步骤｜错因=暂未细分到具体错因', {}],
    [
      '知识点诊断 勾股定理、通分，通分,移项；约分|组合：移项',
      { kp: ['勾股定理', '通分', '移项'], combo: '移项' },
    ],
    ['知识点诊断：知识点=勾股定理＋平方根；其他；力；粗心大意；<b>电功</b>｜组合=电功', { kp: ['电功'] }],
    ['知识点诊断：错因=[移项]没变号 $x=1$ 12 345。可能的原因：急', { cause: '移项没变号 x=1 12 345' }],
    ['知识点诊断：错步=移项 可能的原因 急', { step: '移项 可能的原因 急' }],
    ...['；', ';', '，', ', ', '、', ' | ', '\n'].map((sign): [string, object] => [
      `知识点诊断：${['知识点＝勾股定理；平方根', '组合＝勾股定理＋平方根', '错步＝求斜边', '错因：看错数'].join(sign)}。`,
      { kp: ['勾股定理', '平方根'], combo: '勾股定理＋平方根', step: '求斜边', cause: '看错数' },
    ]),
    ['知识点诊断：勾股定理，错步=求斜边，难度=高', { kp: ['勾股定理'], step: '求斜边' }],
    [
      '知识点诊断：一次函数 $y=kx+b$，错步=代入 $x=1,y=2$，错因=|$k$| 看反',
      { kp: ['一次函数 y=kx+b'], step: '代入 x=1,y=2' },
    ],
    ['没有这一行，知识点诊断：知识点=电功', {}],
    [undefined, {}],
  ])('%s', (body, fields) => {
    expect(parseLectureDiagnosis(body)).toEqual({ ...empty, ...fields })
  })

  // null expects the names back as one point. undefined leaves out the 组合 field, while '' and 无
  // stand for a field that says nothing. The combination settles what 、 means: 分数加法、通分 falls in
  // two because 分数加法＋通分 tells them apart.
  test.each([
    ['100以内的进位加法；数位对齐', '100以内的进位加法＋数位对齐', ['100以内的进位加法', '数位对齐']],
    ['二次函数y=ax²+bx+c的图象与性质', '', null],
    ['“的、地、得”的用法', undefined, null],
    ['时间介词in, on, at的区别', '', null],
    ['同底数幂相乘，底数不变，指数相加', '无', null],
    ['平均数、中位数和众数', undefined, null],
    ['现在完成时：have been to与have gone to的区别', '', null],
    ['感叹句What a/an+形容词+名词', '', null],
    ['概括段落大意', '', null],
    ['元音字母a的发音[eɪ]', '', null],
    [
      '速度、时间和路程的关系；单位换算',
      '速度、时间和路程的关系＋单位换算',
      ['速度、时间和路程的关系', '单位换算'],
    ],
    ['分数加法、通分', '分数加法＋通分', ['分数加法', '通分']],
    ['勾股定理＋平方根', '', ['勾股定理', '平方根']],
    ['粗心大意', '', []],
  ])('%s, together %s', (names, together, kp) => {
    const combo = together === undefined ? '' : `｜组合=${together}`
    expect(parseLectureDiagnosis(`知识点诊断：知识点=${names}${combo}｜错步=`).kp).toEqual(kp ?? [names])
  })

  // The full-width bars in the line leave commas, equals signs and |x| to the cause. 粗心，把 6 看成了 9
  // survives because a label is vague only if all its clauses are.
  test.each([
    '把1911年与1912年混淆',
    '1米=100厘米记成1米=10厘米',
    '括号前是负号，去括号后各项没变号',
    'Confused simple past with present perfect',
    '粗心，把 6 看成了 9',
    '不清楚「既」和「即」的区别',
    '托物言志与借景抒情分不清楚',
    '|x|=3只写了一个解',
  ])('the cause %s is kept whole', (cause) => {
    expect(parseLectureDiagnosis(`知识点诊断：知识点=甲乙｜组合=｜错步=｜错因=${cause}`).cause).toBe(cause)
  })

  // A formula that no line can hold becomes a gap. In brackets it goes together with them;
  // elsewhere the first piece with more than three Chinese characters is kept, without a leading
  // 的. Around the gap in the last case stand pieces with one and two such characters, so nothing
  // is left.
  test.each([
    [String.raw`$(a^2)^3$ 写成 $a^5$`, '(a²)³ 写成 a^5'],
    [String.raw`把$\frac{1}{2}\times 3$当成$\frac{1}{6}$`, '把1/2×3当成1/6'],
    ['$k$ 的符号判断反了', 'k 的符号判断反了'],
    [String.raw`$$\frac{1}{2}$$ 直接加 $ x $`, '1/2 直接加 x'],
    [String.raw`漏乘 \(\frac{1}{3}\)`, '漏乘 1/3'],
    [String.raw`漏乘\frac{1}{3}，x^2 当成 2x`, '漏乘1/3，x² 当成 2x'],
    [String.raw`$5\text{ cm}$ 看成 $5\,\mathrm{m}$`, '5 cm 看成 5 m'],
    ['a<b 时误写 a>b', 'a<b 时误写 a>b'],
    ['把 3*4 看成 **3+4**', '把 3*4 看成 3+4'],
    ['[1, 3] 的端点漏看', '[1, 3] 的端点漏看'],
    ['1919 年和 1921 年弄反', '1919 年和 1921 年弄反'],
    ['$3.5 与 $35 混淆', '$3.5 与 $35 混淆'],
    // A number alone is an answer.
    ['12 345', ''],
    [String.raw`$2\frac{1}{3}$`, ''],
    // Nobody can tell these in a line.
    [String.raw`漏写（$\cancel{a}$）的条件`, '漏写的条件'],
    [String.raw`反应条件漏写 $\cancel{a}$`, '反应条件漏写'],
    [String.raw`$\cancel{a}$ 的符号判断反了`, '符号判断反了'],
    [String.raw`把 $\cancel{a}$ 写成 $2a$`, ''],
  ])('the cause %s is told as %s', (cause, told) => {
    expect(parseLectureDiagnosis(`知识点诊断：知识点=甲乙｜组合=｜错步=｜错因=${cause}`).cause).toBe(told)
  })

  test('names keep their numbers and their formulas, which may hold a comma', () => {
    const names = String.raw`100 以内的进位加法；两根 $x_1,x_2$ 的和；$\angle A$ 的余角`
    expect(parseLectureDiagnosis(`知识点诊断：知识点=${names}｜组合=`).kp).toEqual([
      '100 以内的进位加法',
      '两根 x₁,x₂ 的和',
      '∠A 的余角',
    ])
  })

  test('what is said to the pupil below the line is none of it', () => {
    const line = '<p><strong>知识点诊断</strong>：知识点=正方形的周长｜组合=｜错步=｜错因=周长和面积混淆</p>'
    // Once the words follow the paragraph directly, once behind a line break.
    for (const below of ['<p>💪 别灰心，下次先圈出「周长」！</p>', '\n<p>易错提醒：篱笆的长是周长。</p>']) {
      const [section] = parseLectureSections(
        `<h2 data-no="1">第 1 题</h2><p>可能的原因：急</p>${line}${below}`,
      )
      expect(parseLectureDiagnosis(section!.body).cause).toBe('周长和面积混淆')
      expect(stripLectureDiagnosis(section!.body)).toBe('可能的原因：急')
    }
  })

  // The match begins at the separator, so cutting there removes the 。 as well; the 判定 behind the
  // line goes with it. Without a diagnosis the body is just trimmed.
  test('is taken off with the separator before it', () => {
    expect(stripLectureDiagnosis('可能的原因：没看清题。知识点诊断：知识点=电功 判定：❌')).toBe(
      '可能的原因：没看清题',
    )
    expect(stripLectureDiagnosis(' 没有诊断 ')).toBe('没有诊断')
  })
})
