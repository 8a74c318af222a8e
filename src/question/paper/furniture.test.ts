/*
 * Checks that `withoutFurniture` blanks what is printed around questions and leaves the questions
 * as they are. The table marks each line that must go, while the last test covers text that
 * repeats and must stay.
 */
import { expect, test } from 'vitest'
import { withoutFurniture } from './furniture'

const QUESTIONS = '一、填空\n1. 3+5=__\n二、解决问题\n1. 还剩几只小鸟？'

/** Behind `+` stands what goes. */
test.each([
  [
    'what a paper prints beside its questions goes anywhere',
    `
  三年级数学练习
  一、选一选
  1. 哪个数最大？
+ ※※密※※封※※线※※
  A. 5
+ 密封线内不要答题
  B. 8
+ 得分：____　评卷人：____
  二、读一读
  1. 四人投篮的成绩如下表。
  | 姓名 | 小明 | 小红 |
  | --- | --- | --- |
  | 得分 | 9 | 7 |
+ 第 1 页，共 2 页
  2. 谁赢了？`,
  ],
  [
    'at the end of a page less is enough, but not for what a question says',
    `
  家务劳动
  1. 妈妈做了什么？
  妈妈在通知单上签字后，又检查了我的语文作业。
+ 家长签字：____　日期：____
+ 做完后请认真检查，别漏题哦！
+ 第三单元　家务劳动　57
【第 2 页】
+ 三年级语文上册
  请同学们于本周五前把报名表交给班长。
  三（1）班全体同学
  2. 小明做语文作业用了20分钟，检查试卷用了5分钟`,
  ],
  [
    'a number beside another one belongs to the question',
    `
  练习
  1. 哪两个数的和最接近 100？
  38
  26
  57
【第 2 页】
  2. 每种水果有几个？
  苹果　12
  梨　8
【第 3 页】
  3. 还剩几个？
+ - 57 -`,
  ],
  [
    'a line that ends several pages or parts is none of a question',
    `
  练习
  一、算一算
  1. 3+5=__
+ | 初评 | 复评 |
+ | --- | --- |
+ |  |  |
  二、填一填
  1. 树上有（　）只鸟。
+ 让每个孩子爱上数学
【第 2 页】
  2. 草地上有几只兔子？
+ | 初评 | 复评 |
+ | --- | --- |
+ |  |  |
  三、画一画
  1. 画一个圆。
+ 让每个孩子爱上数学`,
  ],
  [
    'a box for marks that stands above the first part too is none of a question, but an alike remark or answer is',
    `
  练习
+ 摘星____颗
  一、算一算
  1. 求周长。
  （单位：厘米）
+ 摘星____颗
  二、比一比
  1. 一共有几只？
  答：一共有____只
+ 摘星____颗
  三、画一画
  1. 求面积。
  （单位：厘米）
【第 2 页】
  四、填一填
  1. 还剩几只？
  答：一共有____只`,
  ],
  [
    'a table with numbers is given, also with the words of a box for marks',
    `
  练习
  1. 哪个班赢了？
  | 班级 | 得分 |
  | --- | --- |
  | 一年级 | 90 |
  | 二年级 | 85 |`,
  ],
  [
    'stories and sayings speak as parents and teachers do',
    `
  练习
  1. 读短文。
  　　“再检查一遍，你一定行！”老师说。
【第 2 页】
  　　妈妈说：“你真棒！”
  2. 读了这句名言，你有什么感受？
  书山有路勤为径，学海无涯苦作舟。`,
  ],
  [
    'above the first question only what it needs stays, and the rules for an exam are no questions',
    `
  期末试卷
+ 班级：____　姓名：____
+ 注意事项：
+ 1. 答题前写好姓名和考号。
+ 2. 答案写在答题卡上。
+ 3. 不得使用计算器。
  可能用到的相对原子质量：H—1　O—16
  一、选择题
  1. 哪个数最大？`,
  ],
  [
    'a heading stays above its questions',
    `
  练习
  1. 还剩几只？
  随堂检测
  1. 一共几只？
【第 2 页】
  随堂检测
  1. 飞走了几只？`,
  ],
])('%s', (_, marked) => {
  const lines = marked.trim().split('\n')
  // Page marks stand in the first column without a marker, so the pattern leaves them whole.
  // `trimStart` also drops the wide spaces that indent a story.
  const text = lines.map((line) => line.replace(/^[+ ] /, '').trimStart())
  // The markers are gone from `text`, so they are looked up in `lines` at the same index. A
  // removed line keeps its length: ‹- 57 -› becomes six spaces, and later positions hold.
  const left = text.map((line, at) => (lines[at]!.startsWith('+') ? ' '.repeat(line.length) : line))
  // The lines go in as one text, because page ends and repeated lines can only be judged across
  // all of them.
  expect(withoutFurniture(text.join('\n')).split('\n')).toEqual(left)
})

test('a page that was photographed twice keeps its text', () => {
  const page = `【第 1 页】\n练习\n${QUESTIONS}\n树上原来有十二只`
  const twice = `${page}\n${page.replace('第 1 页', '第 2 页').replace('练习\n', '')}`
  // The last line ends both pages, but each time behind ‹二、解决问题›. Both places get the name ‹解决问题›
  // and count as one, and a line must end at least two different places to be taken out as
  // repeated.
  expect(withoutFurniture(twice)).toBe(twice)
})
