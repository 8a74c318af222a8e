const FENCE = '```'

/**
 * One page of a lecture report with a right, a wrong and an unanswered question. Every paragraph stands on a line
 * of its own: readers drop the tags, and only white space then tells where the next item begins.
 */
export const LECTURE_PAGE_REPLY = String.raw`${FENCE}html
<h2 data-no="1" data-verdict="ok">第 1 题</h2>
<p><strong>正确答案</strong>：5 cm</p>
<p><strong>解题思路</strong>：用勾股定理，把两条直角边的平方相加，再开平方得到斜边。</p>
<h2 data-no="2" data-verdict="bad">第 2 题</h2>
<p><strong>这道题在问什么</strong>：圆柱形水杯的底面半径是 3 cm，高是 7 cm，吸管斜放在杯内的部分最长是多少，精确到 0.1 cm。</p>
<p><strong>解题思路</strong>：要最长，吸管就得从杯底一侧斜靠到对面的杯口。它和底面直径、杯高围成一个直角三角形，于是想到勾股定理。</p>
<ol>
<li>∵ 底面半径是 3 cm，∴ 底面直径 $d=2\times 3=6$ cm（同一个圆里，直径是半径的 2 倍）</li>
<li>∵ 杯高与底面直径垂直，∴ 它们是两条直角边，吸管是斜边（直角所对的边是斜边）</li>
<li>吸管在杯内的长度 $l=\sqrt{d^2+h^2}=\sqrt{6^2+7^2}=\sqrt{85}\approx 9.2$ cm（勾股定理）</li>
</ol>
<p><strong>正确答案</strong>：约 9.2 cm</p>
<p><strong>你的作答</strong>：$\sqrt{7^2-3^2}=\sqrt{40}\approx 6.3$，答 6.3 cm</p>
<p><strong>判定</strong>：❌ 错误</p>
<p><strong>可能的原因</strong>：概念混淆。算式里用的是 3 而不是 6，说明把半径当成了直径；用了减法，说明把杯高当成了斜边。</p>
<p><strong>知识点诊断</strong>：知识点=勾股定理；平方根估算｜组合=勾股定理＋平方根估算｜错步=没先判断哪条边是斜边｜错因=直径与半径的关系没分清</p>
<h2 data-no="3" data-verdict="blank">第 3 题</h2>
<p><strong>这道题在问什么</strong>：$\sqrt{9}$、$\sqrt{5}$、$\frac{22}{7}$、$\pi$ 这四个数里有几个无理数。</p>
<p><strong>解题思路</strong>：无理数是无限不循环小数，先化简，再逐个对照这个定义。</p>
<ul>
<li>$\sqrt{9}$：等于 3，是整数 ✘</li>
<li>$\sqrt{5}$：开方开不尽，是无限不循环小数 ✔</li>
<li>$\frac{22}{7}$：是分数，分数都是有理数 ✘</li>
<li>$\pi$：是无限不循环小数 ✔</li>
</ul>
<p><strong>正确答案</strong>：2 个</p>
<p><strong>你的作答</strong>：〔未作答〕</p>
<p><strong>判定</strong>：⬜ 未作答</p>
<p><strong>可能的原因</strong>：可能忘了无理数的定义，也可能是时间不够；前面两题都写了过程，更像是前一种。</p>
<p><strong>知识点诊断</strong>：知识点=无理数的定义；算术平方根｜组合=无理数的定义＋算术平方根｜错步=逐个判断哪些数是无理数｜错因=暂未细分到具体错因</p>
${FENCE}`
