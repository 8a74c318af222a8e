/**
 * Two fixed model replies about the same right-triangle homework, one a markmap outline, one HTML.
 * FENCE is interpolated because a bare backtick would end the template, and String.raw would keep
 * the backslash of an escaped one.
 */
const FENCE = '```'

/** The reply of the knowledge map: both markers on lines of their own, the outline in a closed fence. */
export const MAP_REPLY = String.raw`第一块：作业内容总结
这份作业练习勾股定理：已知直角三角形的两边求第三边，并用它解决圆柱里最长线段的问题，还考了无理数的判断。整体难度中等，难点是在立体图形里找出直角三角形。

第二块：知识点思维导图
${FENCE}markmap
- 勾股定理练习
  - 勾股定理
    - 直角三角形两条直角边的平方和等于斜边的平方
    - 求斜边：两条直角边平方相加，再开平方
    - 求直角边：斜边平方减去另一条直角边的平方，再开平方
  - 立体图形中的最长线段
    - 圆柱里最长的斜线、底面直径和高组成直角三角形
    - 直径等于半径的 2 倍
  - 实数
    - 无理数是无限不循环小数
    - 开方开不尽的数是无理数
${FENCE}`

/**
 * String.raw keeps the backslash of \sqrt{9}; a plain template would turn \s into s.
 */
export const KNOWLEDGE_LIST_REPLY = String.raw`${FENCE}html
<h2>作业概述</h2>
<p>这是一份初中数学作业，主题是勾股定理，练习的是直角三角形的边长计算和它在立体图形里的应用。</p>
<h2>相关知识</h2>
<ul>
  <li><strong>勾股定理</strong> 直角三角形两条直角边的平方和等于斜边的平方。<span class="kb-exam">已知两条边的长度，求第三条边的长度</span><span class="kb-trap">没看清哪条是斜边，就直接把两边的平方相加</span></li>
  <li><strong>圆的直径与半径</strong> 同一个圆里，直径的长度是半径的 2 倍。<span class="kb-trap">题目给的是半径，计算时却当成直径代入</span></li>
  <li><strong>算术平方根</strong> 一个非负数的非负平方根叫做它的算术平方根，例如 $\sqrt{9}=3$。<span class="kb-exam">求出边长的平方之后，开平方得到边长</span></li>
  <li><strong>无理数</strong> 无限不循环小数叫做无理数。</li>
</ul>
${FENCE}`
