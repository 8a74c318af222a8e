/*
 * Gives filled-in answers that show the model the expected form: a lecture page in HTML, two tutor
 * scripts in JSON and merged notes as a markmap outline, each a single fenced string. The lecture
 * page and both scripts treat the same homework, an isosceles triangle and prime numbers, so a
 * number changed in one has to change in the others.
 */
import { FENCE } from './fragments'

/** What the prompts show of the form they ask for. A reply that only repeats these is no result. */

/** Every paragraph stands on a line of its own: readers drop the tags, and only white space then tells where the next item begins. */
export const LECTURE_PAGE_EXAMPLE = String.raw`${FENCE}html
<h2 data-no="1" data-verdict="ok">第 1 题</h2>
<p><strong>正确答案</strong>：15 棵</p>
<p><strong>解题思路</strong>：路的两端都栽树，棵数比间隔数多 1，先用路长除以间距求出间隔数，再加 1。</p>
<h2 data-no="2" data-verdict="bad">第 2 题</h2>
<p><strong>这道题在问什么</strong>：一个等腰三角形有两条边分别长 4 cm 和 9 cm，它的周长是多少。</p>
<p><strong>解题思路</strong>：题目没有说哪条边是腰，所以把两种情况都列出来，再看哪一种真的能围成三角形。</p>
<ol>
<li>假设腰长 4 cm，三条边就是 4 cm、4 cm、9 cm（等腰三角形的两条腰相等）</li>
<li>∵ $4+4=8\lt 9$，∴ 这三条边围不成三角形（三角形任意两边的和大于第三边）</li>
<li>假设腰长 9 cm，三条边就是 9 cm、9 cm、4 cm；∵ $4+9=13\gt 9$，∴ 能围成三角形（依据同上一步）</li>
<li>周长 $C=9+9+4=22$ cm（周长是三条边的和）</li>
</ol>
<p><strong>正确答案</strong>：22 cm</p>
<p><strong>你的作答</strong>：$4+4+9=17$，答 17 cm</p>
<p><strong>判定</strong>：❌ 错误</p>
<p><strong>可能的原因</strong>：少了一步检验。算式把 4 cm 当成腰，说明知道两腰相等，但没有看这三条边能不能围成三角形。</p>
<p><strong>知识点诊断</strong>：知识点=等腰三角形的性质；三角形的三边关系｜组合=等腰三角形的性质＋三角形的三边关系｜错步=没检验三条边能不能围成三角形｜错因=以为给出的任意两条边都能当腰</p>
<h2 data-no="3" data-verdict="blank">第 3 题</h2>
<p><strong>这道题在问什么</strong>：1、2、9、17 这四个数里有几个质数。</p>
<p><strong>解题思路</strong>：质数只有 1 和它本身两个因数，把每个数的因数找全，再逐个对照这个定义。</p>
<ul>
<li>1：只有 1 这一个因数 ✘</li>
<li>2：因数是 1 和 2 ✔</li>
<li>9：除了 1 和 9，还有因数 3 ✘</li>
<li>17：因数是 1 和 17 ✔</li>
</ul>
<p><strong>正确答案</strong>：2 个</p>
<p><strong>你的作答</strong>：〔未作答〕</p>
<p><strong>判定</strong>：⬜ 未作答</p>
<p><strong>可能的原因</strong>：可能忘了质数的定义，也可能是时间不够；前面两题都写了过程，更像是前一种。</p>
<p><strong>知识点诊断</strong>：知识点=质数的定义；找一个数的因数｜组合=质数的定义＋找一个数的因数｜错步=把每个数的因数找全｜错因=暂未细分到具体错因</p>
${FENCE}`

/**
 * In the numbered segments, node repeats the heading without its number: 一、等腰三角形 gives 等腰三角形. The
 * text is meant to be heard, so sums are put into words instead of formulas. Because this is a
 * plain template, a \n typed into a text would become a real line break inside a JSON string, and
 * the JSON would no longer parse.
 */
export const TUTOR_EXAMPLE = `${FENCE}json
{
  "segments": [
    {
      "heading": "概述",
      "text": "这份作业练的是三角形和质数。我们先认识等腰三角形，再看三条边要满足什么条件才能围起来，最后学会判断一个数是不是质数。听完你会知道，算周长之前要先检验哪一步。",
      "node": ""
    },
    {
      "heading": "一、等腰三角形",
      "text": "我们来看等腰三角形。它有两条边一样长，这两条边叫做腰，剩下的那条叫做底。题目只给出两个长度、没有说哪条是腰的时候，两种情况都要想一想：先让短的当腰，再让长的当腰。",
      "node": "等腰三角形"
    },
    {
      "heading": "二、三角形的三边关系",
      "text": "注意这里，不是随便三条边都能围成三角形。两条短边加起来，一定要比最长的边还长，不然两头就碰不上。比如 4、4 和 9，4 加 4 等于 8，比 9 短，就围不成。所以列出三条边以后，先检验，再算周长。",
      "node": "三角形的三边关系"
    },
    {
      "heading": "三、质数",
      "text": "质数只有两个因数，就是 1 和它本身。2 是质数，17 也是质数；9 还能被 3 整除，所以不是。记住，1 只有一个因数，它不是质数。判断的时候，从 2 开始一个一个试着除，就不会漏。",
      "node": "质数"
    }
  ]
}
${FENCE}`

/**
 * After the overview only the questions that lost marks get a segment: 3 in all, 1 right, so
 * question 1 is skipped and 2 and 3 follow. Segments have no node here. The figures are those of
 * LECTURE_PAGE_EXAMPLE: the student's 17 is 4 + 4 + 9, ruled out because 4 + 4 = 8 is less than 9,
 * and the right answer is 9 + 9 + 4 = 22.
 */
export const TUTOR_WRONG_EXAMPLE = `${FENCE}json
{
  "segments": [
    {
      "heading": "概述",
      "text": "这次一共 3 题，做对 1 题。要补的是第 2 题和第 3 题：第 2 题少了一步检验，第 3 题空着没有写。丢分最多的地方是三角形的三边关系，下面一题一题来看。"
    },
    {
      "heading": "第 2 题",
      "text": "这道题问等腰三角形的周长。你写的是 17 厘米，把 4 厘米当成了腰。可是 4 加 4 等于 8，比 9 短，这三条边围不起来。正确的想法是让 9 厘米当腰，9 加 9 加 4，周长是 22 厘米。下次算周长之前，先看看三条边能不能围成三角形。"
    },
    {
      "heading": "第 3 题",
      "text": "这道题问四个数里有几个质数，你没有作答。质数只有 1 和它本身两个因数：1 只有一个因数，9 还能被 3 整除，都不是；2 和 17 是质数。所以一共 2 个。下次遇到这类题，一个数一个数地找因数，先写下来再数。"
    }
  ]
}
${FENCE}`

/** Headings for the centre and the blocks: an outline without two heading lines is refused. */
export const KB_MERGE_EXAMPLE = `${FENCE}markmap
# 科学 · 2026-09-22 ~ 09-28
## 水的三态变化
- 蒸发
  - 液态的水慢慢变成水蒸气，任何温度下都会发生
  - 温度越高、风越大，蒸发得越快
- 凝结
  - 易错：杯子外壁的水珠来自空气，不是杯子里渗出来的
## 声音的传播
- 声音的产生
  - 物体振动才会发出声音
${FENCE}`
