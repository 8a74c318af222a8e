/** One line each, as the prompts show them. */

export const CLASSIFY_REPLY =
  '{"assignments":[' +
  '{"subject":"数学","type":"paper","title":"第三单元测试卷","imageIndexes":[0,1],"description":"单元测试卷，选择、填空、解答都已写完并批改","isDone":true},' +
  '{"subject":"语文","type":"recite","title":"背诵《春》第 1～3 段","imageIndexes":[2],"description":"课本上的课文页，老师圈出了要背的段落","isDone":false},' +
  '{"subject":"未识别","type":"other","title":"不是作业的照片","imageIndexes":[3],"description":"照片里是一张空的书桌","isDone":false}' +
  ']}'

/**
 * A single object, not a list as in CLASSIFY_REPLY, with content and requirement instead of
 * imageIndexes and isDone.
 */
export const VOICE_PARSE_REPLY =
  '{"subject":"数学","type":"paper","title":"数学练习卷第 8 页","description":"练习卷第 8 页第 1～5 题，明天交，要家长签字","content":"练习卷第 8 页第 1～5 题","requirement":"家长签字"}'

/**
 * Question 2 carries the slip that LECTURE_PAGE_REPLY explains, √(7² − 3²) ≈ 6.3 instead of √(6² +
 * 7²) ≈ 9.2, so change both together.
 */
export const TRANSCRIBE_REPLY = String.raw`八年级数学 勾股定理练习（满分 30 分）
1.（5分）直角三角形的两条直角边长分别是 3 cm 和 4 cm，斜边长是____ cm。
[学生手写] 5
[批改] ✓
2.（10分）如图，圆柱形水杯的底面半径是 3 cm，高是 7 cm。把一根吸管斜放进杯里，吸管在杯内的部分最长是多少？（结果精确到 0.1 cm）
〔图：一个圆柱形水杯，一根吸管从杯底一侧斜靠到对面的杯口；底面半径标着 3 cm，高标着 7 cm〕
[学生手写] $\sqrt{7^{2}-3^{2}}=\sqrt{40}\approx 6.3$，答：6.3 cm
[批改] ✗
3.（5分）在 $\sqrt{9}$、$\sqrt{5}$、$\frac{22}{7}$、$\pi$ 中，无理数有____个。
〔此处看不清〕`

/**
 * RECITE_AI_EDIT_REPLY holds the same six lines, with \n escapes for these real line breaks.
 */
export const TRANSCRIBE_RECITE_REPLY = `静夜思
[唐] 李白
床前明月光，
疑是地上霜。
举头望明月，
低头思故乡。`
