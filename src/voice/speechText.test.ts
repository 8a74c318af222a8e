import { expect, test } from 'vitest'
import { englishToSpeech, spellEnglishNumber } from './speechEnglish'
import { flushFences, newFenceState, stripFencesStreaming } from './speechFences'
import { toSpeechText } from './speechText'

/** Nobody hears the blanks beside a Chinese character. */
const heard = (text: string) => text.replace(/ ?(\p{Script=Han}) ?/gu, '$1')
const expectSpoken = (text: string | undefined, spoken: string) =>
  expect(heard(toSpeechText(text))).toBe(heard(spoken))

test.each([
  [String.raw`\frac{1}{2}`, '2 分之 1'],
  [String.raw`\sqrt[3]{8}`, '3 次根号下 8'],
  ['x^2', 'x的平方'],
  ['x^{10}', 'x的 10 次方'],
  ['10^23', '10的 23 次方'],
  [String.raw`90^\circ`, '90 度'],
  ['a_1', 'a1'],
  ['-x', '负 x'],
  ['(-b, 3-2)', '( 负 b, 3 减 2)'],
  ['-5', '负 5'],
  [String.raw`\left( x \right)`, '( x )'],
  [String.raw`a \le b \cdots`, 'a 小于等于 b ……'],
  [String.raw`\frac{-b \pm \sqrt{b^2-4ac}}{2a}`, '2a 分之 负 b 正负 根号下 b的平方 减 4ac'],
  [String.raw`v=\frac{\text{路程}}{\text{时间}}`, 'v 等于 时间 分之 路程'],
  [String.raw`\frac{x^{2}}{y_{1}}`, 'y1 分之 x的平方'],
  [String.raw`a\,b \quad c`, 'a b c'],
  [String.raw`\frac12`, '2 分之 1'],
  [String.raw`2\frac{1}{2}+\frac{\sqrt2}2`, '2又 2 分之 1 加 2 分之 根号下 2'],
  [String.raw`a \leqslant b \unknown c`, 'a 小于等于 b c'],
  [String.raw`-5+3=-2`, '负 5 加 3 等于 负 2'],
  [String.raw`\left|x-1\right|+|y|`, 'x 减 1 的绝对值 加 y 的绝对值'],
  [String.raw`a:b=3:4`, 'a 比 b 等于 3 比 4'],
  [String.raw`10^{-3}`, '10的 负 3 次方'],
  [String.raw`\bar{x}-3+\bar{y}+5!-2`, 'x 拔 减 3 加 y 拔 加 5 的阶乘 减 2'],
  [String.raw`25^{\circ}\mathrm{C}`, '25摄氏度'],
  [String.raw`\ce{2H2 + O2 ->[点燃] 2H2O}`, '2H2 加 O2 在 点燃 的条件下生成 2H2O'],
  [String.raw`\ce{Ca^2+ + CO3^2- -> CaCO3 v}`, 'Ca 2 正 加 CO3 2 负 生成 CaCO3 沉淀'],
  ['H_2O', 'H2O'],
  [String.raw`2H_{2}+O_2 \rightarrow 2\mathrm{H}_2\mathrm{O}`, '2H2 加 O2 生成 2H2O'],
  ['Ca(OH)_2 SO_4^{2-} Na^+', 'Ca(OH)2 SO4 2 负 Na 正'],
  ['v_1 S^2 F_1', 'v1 S的平方 F1'],
  [String.raw`\begin{cases}x=1\\y=2\end{cases}`, 'x 等于 1，y 等于 2'],
])('%s is read as a teacher says it', (tex, reading) => expectSpoken(`$${tex}$`, reading))

test.each([
  [undefined, ''],
  ['## 第一步\n\n- **先**看图\n- 再算 $3\\times4$ 🎉', '第一步，先看图，再算 3 乘 4'],
  ['好的。\n```mm\n# 植物', '好的。，我正在画一张知识结构图，请看屏幕，'],
  ['看：\n```html\n<p>a</p>\n```\n对吗？？', '看：，我生成了一个网页预览，请看屏幕，对吗？'],
  ['<b>重点</b>见[课本](http://a.b)', '重点见课本'],
  ['若 a<b 且 c>d', '若 a 小于 b 且 c 大于 d'],
  ['$$a\n=b$$', 'a 等于 b，'],
  ['△ABC 中 ∠A=30°', '三角形 ABC 中 角 A 等于 30 度'],
  ['设 AB=5 cm', '设 AB 等于 5 厘米'],
  ['> 引用\n---\n完', '引用，完'],
  ['I have 3 (red) apples', 'I have three red apples'],
  ['3＋4＝7，5−3，9*8', '3 加 4 等于 7，5 减 3，9 乘 8'],
  ['5-3=2，但第 3-5 页、2024-05-01', '5 减 3 等于 2，但第 3 到 5 页、2024-05-01'],
  ['3~5 分钟，-3℃～-1℃', '3 到 5 分钟，负 3摄氏度 到 负 1摄氏度'],
  ['3∶4，20㎡，20m²', '3 比 4，20平方米，20平方米'],
  ['占50%，¥5', '占 百分之 50，5 元'],
  ['|x|=3', 'x 的绝对值 等于 3'],
  ['| 梨 | 4 元 |', '梨，4 元，'],
  ['2H₂+O₂→2H₂O，C+O₂⟶CO₂↑', '2H2 加 O2 生成 2H2O，C 加 O2 生成 CO2 气体'],
  ['由 3\\times4=12 和 \\(x^2\\) 得', '由 3 乘 4 等于 12 和 x的平方 得'],
  ['重点✅：3✦4', '重点：3，4'],
  ['I have a 50% chance', 'I have a fifty percent chance'],
  ['苹果 apple 有3个苹果', '苹果 apple 有3个苹果'],
  ['一'.repeat(700), `${'一'.repeat(600)}，后面内容请看屏幕。`],
])('%j is spoken', (text, spoken) => expectSpoken(text, spoken))

test.each([
  // What is filled in
  ['9-__=4', '9 减 空格 等于 4'],
  ['3×(　 )=12，( )÷7=6……5', '3 乘 空格 等于 12，空格 除以 7 等于 6 余 5'],
  [String.raw`$\underline{\qquad}-\square=\sqrt{(\quad)}$`, '空格 减 空格 等于 根号下 空格'],
  ['He ____ to school.', 'He blank to school.'],
  ['填空：She ____ happy.', '填空：She blank happy.'],
  ['__注意__：写完\n______\n再看 print() 和 a_1', '注意：写完，再看 print() 和 a1'],
  [String.raw`□ABCD 和 $\square EFGH$`, '平行四边形 ABCD 和 平行四边形 EFGH'],
  ['在○里填数', '在 圆圈 里填数'],
  // Remainders and other dots
  ['25÷4=6...1，47÷6=7(组)……5(人)', '25 除以 4 等于 6 余 1，47 除以 6 等于 7(组) 余 5(人)'],
  [String.raw`$17\div5=3\cdots\cdots2$`, '17 除以 5 等于 3 余 2'],
  ['1÷3=0.333...，想一想...再写', '1 除以 3 等于 0.333……，想一想……再写'],
  // Ticks and crosses
  ['第2题×,第3题√', '第2题 错 ,第3题 对'],
  ['(×)鲸是鱼 1.√ 2.✗ 3+5=8✓', '( 错 )鲸是鱼 1. 对 2. 错 3 加 5 等于 8 对'],
  ['长 × 宽，×10，2√3，√(a+b)，±√5', '长 乘 宽，乘 10，2 根号 3，根号 (a 加 b)，正负 根号 5'],
  ['在 √9、√5、√12、π 中', '在 根号 9、根号 5、根号 12、派 中'],
  ['对的打“√”，填上+、-、×或÷', '对的打“勾”，填上 加号、减号、乘号 或 除号'],
  [
    '①√ ②× ③√，__×__=24，第1空：__；第2空：__',
    '① 对 ② 错 ③ 对，空格 乘 空格 等于 24，第1空：空格；第2空：空格',
  ],
  // Signs among letters
  ['y=kx+3', 'y 等于 kx 加 3'],
  ['School starts at 7:05 on 2012-03-05.', 'School starts at 7:05 on 2012-03-05.'],
  ['What is 3 + 5?', 'What is three plus five?'],
  ['2^x，$x^{2n}$，$e^{n+1}$，$60^{\\degree}$', '2的 x 次方，x的 2n 次方，e的 n 加 1 次方，60 度'],
  [String.raw`$0.1\dot{6}$，∛8，AB//CD`, '0.16，6 循环，三次根号 8，AB 平行于 CD'],
  [String.raw`$2KClO_3\xrightarrow{\triangle}2KCl$`, '2KClO3 在 加热 的条件下生成 2KCl'],
  [String.raw`$\log_2 8$，$\vec{a}$，$\lim_{x\to0}x$`, '以 2 为底 8 的对数，向量 a，极限 (x 趋近于 0)x'],
  ['-3<-2，气温-5℃，歼-20，先算100-25，', '负 3 小于 负 2，气温 负 5摄氏度，歼 20，先算100 减 25，'],
  ['9.8m/s²，这本$12，那本$15', '9.8米每二次方秒，这本 12 美元，那本 15 美元'],
  ['√3-1，1:2，x→0，种子→发芽', '根号 3 减 1，1 比 2，x 趋近于 0，种子，发芽'],
  ["△A'B'C'，第1题对✓，为(wèi)什么", '三角形 A 撇 B 撇 C 撇，第1题对，为什么'],
  ['- [x] 口算\n- [ ] 背单词', '口算，背单词'],
  ['拨打400-123-4567，比例尺1:5000，(0,+∞)', '拨打400 123 4567，比例尺1 比 5000，(0, 正 无穷大 )'],
  // A minus is never lost, and none is made
  ['1/2-1/3=1/6，100-36-24，80-[5]', '1/2 减 1/3 等于 1/6，100 减 36 减 24，80 减 [5]'],
  ['x²-5x-6，90°-∠2，a₁-a₂=2', 'x的平方 减 5x 减 6，90 度 减 角 2，a1 减 a2 等于 2'],
  ['20元-8元=12元，利润=售价-成本', '20元 减 8元 等于 12元，利润 等于 售价 减 成本'],
  ['从-3到5，A.-2，[-1,3)，支出-200元', '从 负 3到5，A. 负 2，[ 负 1,3)，支出 负 200元'],
  ['碳-14，13:30-15:00，5月1日-5月5日，比分21-18', '碳 14，13:30 到 15:00，5月1日 到 5月5日，比分21 比 18'],
  ['3a²b-(ab²)=1，-|-3|，H:+1', '3a的平方b 减 (ab的平方) 等于 1，负 负 3 的绝对值，H: 正 1'],
  ['按1:2:3，以3:0获胜，2:30开始', '按1 比 2 比 3，以3 比 0获胜，2:30开始'],
  ['( )/4=( )%，n×…×1', '4 分之 空格 等于 百分之 空格，n 乘 …… 乘 1'],
  ['❌ 3×4=7\n✅ 3×4=12', '错 3 乘 4 等于 7，对 3 乘 4 等于 12'],
  ['结果是**-8**，x<sup>2</sup>，9&minus;4=5', '结果是 负 8，x的平方，9 减 4 等于 5'],
  ['①-3，(-)×(-)=(+)', '① 负 3，( 负 ) 乘 ( 负 ) 等于 ( 正 )'],
  ['25%-30%，15℃-20℃，7½，120元/人', '百分之 25 到 百分之 30，15摄氏度 到 20摄氏度，7又1/2，120元 每 人'],
  ['| 8×3=21 | × |\n| 3×7=21 | √ |', '8 乘 3 等于 21，错，3 乘 7 等于 21，对，'],
  ['-2-3，5-8 不够减，５－３＝２，10—3=7', '负 2 减 3，5 减 8 不够减，5 减 3 等于 2，10 减 3 等于 7'],
  ['¥99-¥30=¥69，a是-b，⁶⁰Co', '99 元 减 30 元 等于 69 元，a是 负 b，60Co'],
  ['Tom has $20, he spends $5.', 'Tom has twenty dollars, he spends five dollars.'],
  ['因为|x-1|≥0，求|x|的最小值', '因为x 减 1 的绝对值 大于等于 0，求x 的绝对值的最小值'],
  ['|计算|结果|\n|15-8|7|', '计算，结果，15 减 8，7，'],
  // English among Chinese
  ['第3题：She has 3 cats.', '第3题：She has three cats.'],
  ['选A，共6分。____ you 8 now? 8点', '选A，共6分。blank you eight now? 8点'],
  // Units, also those with powers
  [String.raw`$24\text{cm}^2$，$\rho=2.7\,\mathrm{g/cm^3}$`, '24平方厘米，柔 等于 2.7克每立方厘米'],
  [
    '1g/cm³=1000kg/m³，3m高，5t=5000kg，2m+m=3m',
    '1克每立方厘米 等于 1000千克每立方米，3米高，5吨 等于 5000千克，2m 加 m 等于 3m',
  ],
  ['￥8.8元，8元/千克，单位是千米/时', '8.8 元，8元 每 千克，单位是千米 每 时'],
  ['体积=长*宽*高，带*的是选做题', '体积 等于 长 乘 宽 乘 高，带的是选做题'],
  ['60÷2=30（千米/时），速度=路程/时间', '60 除以 2 等于 30（千米 每 时），速度 等于 路程 除以 时间'],
  ['海拔-155m，约4万km，电流0.5A，5A景区', '海拔 负 155米，约4万千米，电流0.5安，5A景区'],
  ['500g=( )kg，7km=( )m，30cm○3dm', '500克 等于 空格 千克，7千米 等于 空格 米，30厘米 圆圈 3分米'],
  ['1h=3600s，3m+2m=5m，m(Fe)=5.6g', '1小时 等于 3600秒，3m 加 2m 等于 5m，m(Fe) 等于 5.6克'],
  ['t=5s，I=0.5A，50g质量分数10%的盐水', 't 等于 5秒，I 等于 0.5安，50克质量分数 百分之 10的盐水'],
  ['0.5mol·L⁻¹，g=9.8m·s⁻²', '0.5摩尔每升，g 等于 9.8米每二次方秒'],
  ['他5min走多少m？（单位：m）', '他5分钟走多少米？（单位：米）'],
  ['Fill in the blanks: 3 × ___ = 12.', 'Fill in the blanks: three times blank equals twelve.'],
  ['The river is ( ) km long.', 'The river is blank kilometers long.'],
  ['It weighed 1 kg in the 1990s.', 'It weighed one kilogram in the 1990s.'],
  // Equations of chemistry
  ['2Na+2H2O===2NaOH+H2', '2Na 加 2H2O 等于 2NaOH 加 H2'],
  ['$2H_2O===2H_2+O_2$', '2H2O 等于 2H2 加 O2'],
  ['2H2O2=(MnO2)=2H2O+O2↑', '2H2O2 在 MnO2 的条件下生成 2H2O 加 O2 气体'],
  ['AC²=AD·AB，J·K·罗琳', 'AC的平方 等于 AD 乘 AB，J·K·罗琳'],
  ['HCl→H⁺+Cl⁻，Na⁺+2OH⁻', 'HCl 生成 H 正 加 Cl 负，Na 正 加 2OH 负'],
  ['若AB‖CD，EF||GH', '若AB 平行于 CD，EF 平行于 GH'],
  // From one to another
  ['7 月 1 日-8 月 31 日，孔子（前551-前479）', '7 月 1 日 到 8 月 31 日，孔子（前551 到 前479）'],
  ['时间：15:10-15:50，第3题-第5题', '时间：15:10 到 15:50，第3题 到 第5题'],
  ['公元前259年-公元前210年，做了5题~真棒', '公元前259年 到 公元前210年，做了5题，真棒'],
  ['U₁:U₂=R₁:R₂，得了92/100分，得了1/10', 'U1 比 U2 等于 R1 比 R2，得了92 分，满分 100，得了1/10'],
  [
    'W=10N×2m=20J，3m+2m=5m，单位是(km/h)',
    'W 等于 10牛 乘 2米 等于 20焦，3m 加 2m 等于 5m，单位是(千米每小时)',
  ],
  ['G=mg=50×9.8=490N，log₂8=3', 'G 等于 mg 等于 50 乘 9.8 等于 490牛，以 2 为底 8 的对数 等于 3'],
  // What only looks like a sign, a blank or a word of its own
  ['书名号《》，（对吗？）F_max=5，【】=3', '书名号《》，（对吗？）Fmax 等于 5，空格 等于 3'],
  ['24__6__=4，看[ ](a.b)，例15-12=3', '24 空格 6 空格 等于 4，看，例15 减 12 等于 3'],
  ["兑水100:25，'a'和'e'，a!=b", "兑水100 比 25，'a'和'e'，a 不等于 b"],
  ["“妈”读作(mā)，苹果(apple)，I'm→I am", "“妈”读作(mā)，苹果(apple)，I'm，I am"],
  ['若x<y+1, z>2，解:(x+1)=3', '若x 小于 y 加 1, z 大于 2，解:(x 加 1) 等于 3'],
  ['t-s=2，it cost 5 yuan', 't 减 s 等于 2，it cost five yuan'],
  // Nothing to say
  ['”', ''],
  ['……？！', ''],
])('%j is said as it stands there', (text, spoken) => expectSpoken(text, spoken))

test.each([
  // A colon is a pause, above all before a formula
  ['先求 $x$：$x=3$', '先求 x：x 等于 3'],
  ['先求 $x$: $x=3$', '先求 x : x 等于 3'],
  ['两边同乘 6：$3(x-1)=2x$', '两边同乘 6，3(x 减 1) 等于 2x'],
  ['两边同乘 6：3(x-1)=2x', '两边同乘 6，3(x 减 1) 等于 2x'],
  ['代入 $a=2$：$2a+1=5$', '代入 a 等于 2，2a 加 1 等于 5'],
  ['因为 $AB:BC=1:2$，按 1：2 分', '因为 AB 比 BC 等于 1 比 2，按 1 比 2 分'],
  ['早读时间：7:50-8:10，8：30 上课', '早读时间：7:50 到 8:10，8:30 上课'],
  ['一共是 3πr²，V=πr²h，体积是 24 cm³', '一共是 3 派 r的平方，V 等于 派 r的平方h，体积是 24 立方厘米'],
  ['选择 have/has，主语是 he/she/it', '选择 have/has，主语是 he/she/it'],
  ['面积单位有 m²、dm²（单位：m）', '面积单位有 平方米、平方分米（单位：米）'],
  ['$CaCO_3\\overset{高温}{=}CaO$', 'CaCO3 在 高温 的条件下生成 CaO'],
  ['$\\frac{1}{2}\\unknown{a}\\leqslant b$', '( 2 分之 1 ) a 小于等于 b'],
])('%j sounds like a teacher', (text, spoken) => expectSpoken(text, spoken))

test.each([
  // Each part of a formula ends where it was written to end
  [String.raw`$\frac{2}{3}\text{小时}$，$60\text{千米/时}$`, '3 分之 2 小时，60千米 每 时'],
  [String.raw`$x=\frac52\text{或}x=3$，$x^{\frac12}$`, 'x 等于 2 分之 5 或x 等于 3，x的 2 分之 1 次方'],
  ['$9a^4b^2$，$-1^4-(1-2)$', '9a的 4 次方b的平方，负 1的 4 次方 减 (1 减 2)'],
  [
    String.raw`$\frac{(x+1)(x-1)}{x+1}$，$y=\log_{\frac12}x$`,
    'x 加 1 分之 (x 加 1)(x 减 1)，y 等于 以 2 分之 1 为底 x 的对数',
  ],
  [
    String.raw`$|\vec a||\vec b|$，$\overset{\frown}{AB}$，$\bar{x}$`,
    '向量 a 的绝对值向量 b 的绝对值，弧 AB，x 拔',
  ],
  [
    String.raw`$S_{圆}-S_{正方形}$，$\text{总价}-20$，$x=2\text{或}-3$`,
    'S圆 减 S正方形，总价 减 20，x 等于 2或 负 3',
  ],
  [
    String.raw`$s=v_{平均}t$，$s_甲^2$，$\sum_{i=1}^{n}i$`,
    's 等于 v平均t，s甲的平方，求和 从 i 等于 1 到 n，i',
  ],
  // Upright letters are units
  [String.raw`$24 \mathrm{~cm}^{3}$，$10\text{g}+90\text{g}$`, '24立方厘米，10克 加 90克'],
  [String.raw`$60 \mathrm{~km} / \mathrm{h}$，$\log_28=3$`, '60千米每小时，以 2 为底 8 的对数 等于 3'],
  // A sign alone belongs to the words beside it
  [
    String.raw`5 $\times$ 6，$8\times 5\%$，把 $\div$ 看成 $\times$`,
    '5 乘 6，8 乘 百分之 5，把 除以 看成 乘号',
  ],
  [String.raw`第2题 $\times$，$7\times6\bigcirc45$`, '第2题 错，7 乘 6 圆圈 45'],
  ['24平方厘米-6平方厘米，3 乘 -2 等于 -6', '24平方厘米 减 6平方厘米，3 乘 负 2 等于 负 6'],
  ['3：5=（　）÷10，3×?=12，x%', '3 比 5 等于 空格 除以 10，3 乘 空格 等于 12，百分之 x'],
  ['1. √ 2. × 3. √，答案：√、×、×、√', '1. 对 2. 错 3. 对，答案：对、错、错、对'],
  ['零下3℃记作-3℃，第1空填-3，-3×-3', '零下3摄氏度记作 负 3摄氏度，第1空填 负 3，负 3 乘 负 3'],
  ['3:( )=12:16，△+☆=15', '3 比 空格 等于 12 比 16，三角形 加 五角星 等于 15'],
  ["What's this? = 这是什么？1×10^-3", "What's this? 等于 这是什么？1 乘 10的 负 3 次方"],
  [
    String.raw`$9:30$ 出发，$3$ 元 $-$ $1$ 元，原价 $\times 80\%$`,
    '9:30 出发，3 元 减 1 元，原价 乘 百分之 80',
  ],
  [
    String.raw`$2^(n-1)$，$\text{已知：}AB=CD$，$mg\sin\theta$`,
    '2的 n 减 1 次方，已知：AB 等于 CD，mg 正弦 西塔',
  ],
  [String.raw`$4.2\times10^{13}\text{J}/(\text{kg}\cdot\text{℃})$`, '4.2 乘 10的 13 次方焦每千克摄氏度'],
  ['一共 15 元/kg，温差是 8（℃）', '一共 15 元 每 千克，温差是 8（摄氏度）'],
])('the parts of %j are said as they are read', (text, spoken) => expectSpoken(text, spoken))

test('English is read in words', () => {
  const numbers = [0, 19, 20, 42, 305, 999, 1000]
  expect(numbers.map(spellEnglishNumber)).toEqual([
    'zero',
    'nineteen',
    'twenty',
    'forty-two',
    'three hundred five',
    'nine hundred ninety-nine',
    '1000',
  ])
  expect(englishToSpeech('help sb. do sth')).toBe('help somebody do something')
  expect(englishToSpeech('3.5 of 2026, 12.')).toBe('3.5 of 2026, twelve.')
})

test.each([
  [['真棒', '~~~，再来一题'], ['真棒', '~~~，再来一题'], ''],
  [['你好', '，再见\n```js\nlet a\n', '```\n走了'], ['你好', '，再见\n', '走了'], ''],
  [['甲``', '`js\n码\n``', '`\n乙'], ['甲``', '`js\n码\n', ''], ''],
  [['甲\n``', '`js\n码\n``', '`\n乙'], ['甲\n', '', '乙'], ''],
  [['~~~~ 长 标题', '\n~~~\n```\n~~~~\n完'], ['', '完'], ''],
  [['``'], [''], '``'],
  [['```js\n半'], [''], ''],
])('of the pieces %j only %j is read', (pieces, read, rest) => {
  const state = newFenceState()
  expect(pieces.map((piece) => stripFencesStreaming(state, piece))).toEqual(read)
  expect(flushFences(state)).toBe(rest)
})

test.each([
  // Times, ratios and scores
  ['比如 3:45 的时候', '比如 3:45 的时候'],
  ['9:45 比 9:30 晚，胜利小学7:50开校门', '9:45 比 9:30 晚，胜利小学7:50开校门'],
  ['上午的比赛9:30开始，18:45=下午6:45', '上午的比赛9:30开始，18:45 等于 下午6:45'],
  ['时间的比是3:20，按5:12放，化简比 12:18', '时间的比是3 比 20，按5 比 12放，化简比 12 比 18'],
  ['我们队以2:10输了', '我们队以2 比 10输了'],
  ['所以 9:30 到校，糖水是1:10', '所以 9:30 到校，糖水是1 比 10'],
  ['下午我们 21:18 赢了', '下午我们 21 比 18 赢了'],
  ['赢了以后 17:10 回家，第一局 9:30 开始', '赢了以后 17:10 回家，第一局 9:30 开始'],
  ['第一局 8-11，比分从 20:15 变成了 20:30', '第一局 8 比 11，比分从 20 比 15 变成了 20 比 30'],
  ['4:15 - 25 分钟 = 3:50，10:25-9:40=45 分钟', '4:15 减 25 分钟 等于 3:50，10:25 减 9:40 等于 45 分钟'],
  // Amounts, scores and differences
  ['差不多要 20-30 分钟，差3-5分钟就到', '差不多要 20 到 30 分钟，差3 到 5分钟就到'],
  ['胜利小学 3-5 年级，比赛分3-6年级组', '胜利小学 3 到 5 年级，比赛分3 到 6年级组'],
  ['3-8 等于多少', '3 减 8 等于多少'],
  ['口算 3-5 页，减少3-5个错别字', '口算 3 到 5 页，减少3 到 5个错别字'],
  ['上半场1-0领先', '上半场1 比 0领先'],
  ['25-22、23-25、15-12 三局拿下', '25 比 22、23 比 25、15 比 12 三局拿下'],
  ['每人 2-3 块，一共 10-1=9 块', '每人 2 到 3 块，一共 10 减 1 等于 9 块'],
  ['柠檬汁兑蜂蜜 1:10，9:30 兑换', '柠檬汁兑蜂蜜 1 比 10，9:30 兑换'],
  ['12-5 我会，再看 3-5 题', '12 减 5 我会，再看 3 到 5 题'],
  ['8-8 是 0，10-12 月', '8 减 8 是 0，10 到 12 月'],
  // Behind a Chinese word that is no unit a number is negative
  ['方程的解是 3 或 -1，10 的 -3 次方', '方程的解是 3 或 负 1，10 的 负 3 次方'],
  ['3 乘以 -2，5 加 -3，3减去-2，-4 在 -2 的左边', '3 乘以 负 2，5 加 负 3，3减去 负 2，负 4 在 负 2 的左边'],
  ['20 元 -8 元', '20 元 减 8 元'],
])('the words around the numbers of %j tell how it is read', (text, spoken) => expectSpoken(text, spoken))

test.each([
  // Plans, and times that are compared
  ['19:00 - 19:30：数学，任务2：19:40 英语', '19:00 到 19:30：数学，任务2，19:40 英语'],
  ['今天比8:00早，按8:05起床，速度比是8:10', '今天比8:00早，按8:05起床，速度比是8 比 10'],
  ['19:30 平面图形，8:00-9:30 化简比练习', '19:30 平面图形，8:00 到 9:30 化简比练习'],
  ['请输入2-4个字，a-b-o-u-t', '请输入2 到 4个字，a b o u t'],
  // Ratios of several, and of numbers that could be times elsewhere
  ['甲:乙:丙=2:3:4，∠1：∠2=1：2', '甲 比 乙 比 丙 等于 2 比 3 比 4，角 1 比 角 2 等于 1 比 2'],
  ['5:8=10:16，图上距离：实际距离=1：500000', '5 比 8 等于 10 比 16，图上距离 比 实际距离 等于 1 比 500000'],
  ['求 12:18 和 3:5 的比值，把 14:21 化简', '求 12 比 18 和 3 比 5 的比值，把 14 比 21 化简'],
  ['6:10可以写成3:5，最简单的19:30做', '6 比 10可以写成3 比 5，最简单的19:30做'],
  ['答：男生 : 女生 = 3 : 2', '答：男生 比 女生 等于 3 比 2'],
  // What is spelt
  ['a-p-p-l-e，h-e → he，路线是A-B-C', 'a p p l e，h e，he，路线是A B C'],
  ['zh-ōng→zhōng，g-u-ā，x-y-z', 'zh ōng，zhōng，g u ā，x 减 y 减 z'],
  ['碳是C-12，th读/θ/，12-29的作业', '碳是C-12，th读/θ/，12-29的作业'],
  // English, however short
  ["It's 20 yuan. 是20元。I’m 10.", "It's twenty yuan. 是20元。I’m ten."],
  [
    'They are ¥35. It is 60 km/h. 3 apples',
    'They are thirty-five yuan. It is sixty kilometers per hour. three apples',
  ],
  ["What's 15 - 7? It's -5℃.", "What's fifteen minus seven? It's minus five degrees Celsius."],
  ['读Unit 1-Unit 3的词，Read pages 3~5.', '读Unit 1 到 Unit 3的词，Read pages three to five.'],
  ['There is 1 bus. It is 1 km long.', 'There is one bus. It is one kilometer long.'],
  // Marks judge what stands before them, and adorn what follows
  ['第1题：✅\n第2题：❌ 少写单位', '第1题：对，第2题：错 少写单位'],
  ['判定：❌ 错误\n❌ 不要忘记单位\n语文完成✅', '判定：错误，不要忘记单位，语文完成'],
  ['❌ 再接再励\n✅ 再接再厉', '错 再接再励，再接再厉'],
  ['He go ❌ He goes ✅', 'He go 错 He goes 对'],
  ['得分：85/100分，这里打了√', '得分：85 分，满分 100，这里打了 勾'],
  // Signs and units
  ['面积=π×半径²，先算1-3/4，aᵐ⁺ⁿ', '面积 等于 派 乘 半径的平方，先算1 减 3/4，a的 m 加 n 次方'],
  ['①-②，得2y=4；①-③题，(1)-(3)题', '① 减 ②，得2y 等于 4；① 到 ③题，(1) 到 (3)题'],
  ['直角三角形△ABC，海拔+20米，¥$25$', '直角三角形 ABC，海拔 正 20米，25 元'],
  ['kg是千克，2.7g/cm³×10cm³=27g，5kWh', 'kg是千克，2.7克每立方厘米 乘 10立方厘米 等于 27克，5千瓦时'],
  ['宽 x cm，长 (x+3) cm，气温 t ℃', '宽 x 厘米，长 (x 加 3) 厘米，气温 t 摄氏度'],
  ['楼高7+3=10m，10g+90g=100g，水深5-8m', '楼高7 加 3 等于 10米，10克 加 90克 等于 100克，水深5 到 8米'],
  ['AP=2t，3m<6，4m²-1，y=3-2m', 'AP 等于 2t，3m 小于 6，4m 的平方 减 1，y 等于 3 减 2m'],
  [
    String.raw`$h=\frac{v^2}{2g}$，a=2s/t²，F=2mg，P(2t,0)`,
    'h 等于 2g 分之 v 的平方，a 等于 2s 除以 t 的平方，F 等于 2mg，P(2t,0)',
  ],
  ['每天练习10-15分钟，x→+∞，氢显+1价', '每天练习10 到 15分钟，x 趋近于 正 无穷大，氢显 正 1价'],
  ['求2A-3B，动词/形容词 + 得，增长率是+5%', '求2A 减 3B，动词/形容词 加 得，增长率是 正 百分之 5'],
  ['一共5$，得 $\\frac{1}{2}$$', '一共 5 美元，得 2 分之 1，'],
  ['A. 30° B. 60° C. 90°', 'A. 30 度 B. 60 度 C. 90 度'],
  ['  37\n+ 48\n----\n  85<br>$0.1\\overline{6}$', '37，加 48，85，0.16，6 循环'],
])('%j is heard as it is meant', (text, spoken) => expectSpoken(text, spoken))

test.each([
  // Ratios and times, sums and headings
  ['相似比是 4:5，所以面积比就是 16:25', '相似比是 4 比 5，所以面积比就是 16 比 25'],
  ['x : 6 = 5 : 3，甲 : 乙 = 12 : 15', 'x 比 6 等于 5 比 3，甲 比 乙 等于 12 比 15'],
  ['方法 1：24 × 5 = 120，例 4：12.5 × 8', '方法 1，24 乘 5 等于 120，例 4，12.5 乘 8'],
  ['两边同时减去 5：12 - 5 = 7', '两边同时减去 5，12 减 5 等于 7'],
  // From one to another, or only cheerful
  ['20千克~30千克，放学~18:30，好的~ 第3题', '20千克 到 30千克，放学 到 18:30，好的，第3题'],
  ['冬季是 12-2 月，11月-3月供暖', '冬季是 12 到 2 月，11月 到 3月供暖'],
  ['今天 20° C，A.30°B.45°C.60°', '今天 20摄氏度，A.30 度 B.45 度 C.60 度'],
  // What is judged is heard, whether it is right or wrong
  ['| 1 | ✅ |\n| 2 | ❌ |', '1，对，2，错，'],
  ['✅ 第 1 题\n❌ 第 2 题\n✅ 先读题', '对 第 1 题，错 第 2 题，先读题'],
  // For each, and less
  ['12 元/盒 × 3 盒，一（个/本）书', '12 元 每 盒 乘 3 盒，一（个/本）书'],
  ['由①-②得 x=1，S阴影=S圆-S正方形', '由① 减 ②得 x 等于 1，S阴影 等于 S圆 减 S正方形'],
  ['3 ✖️ 5 = 15，3➕5＝8，□÷6=7……△', '3 乘 5 等于 15，3 加 5 等于 8，空格 除以 6 等于 7 余 三角形'],
  ['○ = □ + □，-2○-5', '圆圈 等于 空格 加 空格，负 2 圆圈 负 5'],
  ['**cat** /kæt/ 猫，pen /pen/ 钢笔', 'cat 猫，pen 钢笔'],
])('children hear %j rightly', expectSpoken)

test.each([
  // What stands behind a label is read as if it stood alone
  ['第3题：S=1/2×6×4=12，例1：-3+5=2', '第3题：S 等于 1/2 乘 6 乘 4 等于 12，例1，负 3 加 5 等于 2'],
  ['第1题：12:18 = 2:3，第2题：甲:乙=3:4', '第1题：12 比 18 等于 2 比 3，第2题：甲 比 乙 等于 3 比 4'],
  ['步骤 1：3 和 4 的最小公倍数，选A：3:2', '步骤 1，3 和 4 的最小公倍数，选A：3 比 2'],
  ['比较 3/4 和 2/3：3/4=9/12，比例：12:18', '比较 3/4 和 2/3，3/4 等于 9/12，比例：12 比 18'],
  ['第3-5题：12+8=20，判定：❌错误，比分：21-18', '第3 到 5题：12 加 8 等于 20，判定：错误，比分：21 比 18'],
  ['每份是5：5×3=15，后项是18：12：18=2：3', '每份是5，5 乘 3 等于 15，后项是18，12 比 18 等于 2 比 3'],
  ['比例尺=图上距离：实际距离，写成 5：3', '比例尺 等于 图上距离 比 实际距离，写成 5 比 3'],
  [
    '解：相似比=2:3，求 AB:BC，5 克 : 20 克=1:4',
    '解：相似比 等于 2 比 3，求 AB 比 BC，5 克 比 20 克 等于 1 比 4',
  ],
  ['08:30 上课，如图2-1，性质 1：0 的相反数是 0', '08:30 上课，如图2 1，性质 1，0 的相反数是 0'],
  // Times that are calculated with
  ['第1题：下午 3:20 = 15:20，8:30+1:45=10:15', '第1题：下午 3:20 等于 15:20，8:30 加 1:45 等于 10:15'],
  ['10:20-9：45=35分钟，$9:05-8:15=50$', '10:20 减 9:45 等于 35分钟，9:05 减 8:15 等于 50'],
  [
    '上午和下午的时间比是 3:5，AM:MB=1:2，0:00=24:00',
    '上午和下午的时间比是 3 比 5，AM 比 MB 等于 1 比 2，0:00 等于 24:00',
  ],
  // Behind a noun a number has its own sign
  ['1 月均温 -20℃，2 号 -3℃，第 1 筐 -2 kg', '1 月均温 负 20摄氏度，2 号 负 3摄氏度，第 1 筐 负 2 千克'],
  ['(12+8)×3 ✓，乘号（×），正极（+）', '(12 加 8) 乘 3 对，乘号，正极（ 正 ）'],
  ['（1）√（2）×，¹²C，正确率 92% ↑', '（1） 对 （2） 错，12C，正确率 百分之 92 上升'],
  ['第②—④段，18世纪60年代—19世纪中期，9·18', '第② 到 ④段，18世纪60年代 到 19世纪中期，9·18'],
  [
    "10°N～10°S，A 30° B 45° C 60°，△A'B'C",
    '10 度 N 到 10 度 S，A 30 度 B 45 度 C 60 度，三角形 A 撇 B 撇 C',
  ],
  ['3h = 12，走了 2t cm，面积 15π cm²', '3h 等于 12，走了 2t 厘米，面积 15 派 平方厘米'],
  [
    String.raw`$36 \\ + 47 \\ \hline 83$，以 e 结尾加 -d，**x^2=16**`,
    '36，加 47，83，以 e 结尾加 d，x的平方 等于 16',
  ],
])('%j is read part by part', expectSpoken)
