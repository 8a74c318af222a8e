/**
 * Three fixed quiz replies, each in its own form: labelled lines, JSON, bracketed verdict.
 */
export const QUIZ_RECITE_REPLY = `匹配度评价：主要内容都对上了，只有最后一段没有背到。
背诵内容评价：顺序很顺，意思也准确，「低头」那半句还差一点。`

export const QUIZ_ASK_REPLY =
  '{"questions":["「谦虚」的反义词是什么？","「举头望明月」的下一句是什么？","「疑是地上霜」里的「疑」是什么意思？","英语单词 library 的中文意思是什么？"]}'

export const QUIZ_JUDGE_REPLY = '[错] 正确答案是「低头思故乡」，记住「举头」和「低头」是一对。'
