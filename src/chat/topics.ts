/** The quick asks beside the main chat, by group. */
export const CHAT_TOPICS: readonly {
  group: string
  items: readonly (readonly [id: string, label: string])[]
}[] = [
  {
    group: '学习方法',
    items: [
      ['lm-memory', '高效记忆方法'],
      ['lm-time', '时间规划方法'],
      ['lm-wrong', '错题处理方法'],
      ['lm-read', '阅读审题方法'],
      ['lm-note', '笔记方法'],
      ['lm-practice', '刷题练习方法'],
      ['lm-preview', '预习+复习方法'],
      ['lm-think', '思维类方法'],
      ['lm-goal', '目标拆解方法'],
      ['lm-self', '自测反馈方法'],
    ],
  },
  {
    group: '学习习惯',
    items: [
      ['lh-pre', '课前习惯'],
      ['lh-class', '课堂习惯'],
      ['lh-after', '课后习惯'],
      ['lh-sleep', '作息习惯'],
      ['lh-focus', '专注习惯'],
      ['lh-check', '检查习惯'],
      ['lh-tidy', '整理习惯'],
      ['lh-ask', '提问习惯'],
      ['lh-review', '复盘习惯'],
      ['lh-read', '阅读习惯'],
    ],
  },
  {
    group: '聊聊其他',
    items: [
      ['ot-sleepy', '上课会瞌睡'],
      ['ot-distract', '学习会走神'],
      ['ot-game', '想玩游戏'],
      ['ot-tv', '想看电视'],
      ['ot-outside', '想出去玩儿'],
      ['ot-handwriting', '字写得不好'],
      ['ot-urged', '总催我学习'],
      ['ot-exam', '考得不太好'],
      ['ot-stress', '压力比较大'],
    ],
  },
]
