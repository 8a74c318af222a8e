const FENCE = '```'

/** Headings for the centre and the blocks: an outline without two heading lines is refused. */
export const KB_MERGE_REPLY = `${FENCE}markmap
# 英语 · 2026-09-22 ~ 09-28
## 现在完成时
- since + 时间点的用法
  - 主句用现在完成时，since 后面接过去的时间点
  - 例：I have lived here since 2020.
- for + 一段时间的用法
  - 易错：for 后面不能接时间点
## 动词不定式
- want to do sth.
  - 想要做某事，to 后面用动词原形
${FENCE}`

export const ASK_GIST_REPLY = '一元一次方程的移项、应用题的设未知数'

export const QUIZ_GIST_REPLY =
  '背了《春》，归纳时说到了春天的草、花和风，还回答了四道小题。语音小结里说自己最后一段还不够熟。'
