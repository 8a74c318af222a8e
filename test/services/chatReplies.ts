// What the stand-in answers without a script: short, natural replies in the manner of a patient teacher.
import type { ChatAsk, ChatReply } from './chat'
import { sampleReply } from './chatSamples'
import { lessonReply } from './lessons'

/**
 * The first match wins, so the order of rows matters: 英语课文怎么背 gets the recitation reply because 课文
 * stands before 英语. The first pattern is anchored at both ends and matches nothing but that exact
 * request.
 */
const TOPICS: [about: RegExp, reply: string][] = [
  [/^只回复：OK$/, 'OK'],
  [
    /方程|解 ?x|未知数/,
    '好问题。解方程就像保持天平平衡：两边要做同样的事。\n\n先看看你的方程：含 $x$ 的项在哪一边，单独的数字在哪一边？**第一步你打算把谁移过去？** 移项时别忘了变号。',
  ],
  [
    /勾股|直角三角形/,
    '勾股定理说的是直角三角形三条边的关系：$a^2+b^2=c^2$，其中 $c$ 是斜边，也就是直角对着的那条边。\n\n比如两条直角边是 3 和 4，$3^2+4^2=25$，斜边就是 5。\n\n你这道题里，**哪一条是斜边？** 先把它找出来。',
  ],
  [
    /分数|通分|约分/,
    '分数相加要先让分母一样，因为只有“一份”同样大，才能数一共有几份。\n\n比如 $\\frac12+\\frac13$，可以都换成六分之几：$\\frac36+\\frac26=\\frac56$。\n\n你那两个分母的**最小公倍数**是多少？',
  ],
  [
    /作文|开头|结尾|写一篇/,
    '先不急着动笔，我们一起把素材找出来。\n\n1. 这件事里，你印象最深的是哪一个画面？\n2. 当时你听到了什么、心里怎么想？\n\n挑一个画面，用两三句话说给我听，它很可能就是你的开头。',
  ],
  [
    /背诵|背不|古诗|课文/,
    '背诵可以分三步：先弄懂每句在讲什么，再一句一句接着背，最后合上书连起来说。\n\n我们从第一句开始。你先读两遍，然后不看书说给我听，卡住了我提醒你一个字。',
  ],
  [
    /单词|英语|语法|时态/,
    '看时态有个小窍门：先找句子里的**时间词**。yesterday 多半是过去时，every day 多半是一般现在时，tomorrow 多半是将来时。\n\n你这句话里的时间词是哪一个？',
  ],
  [/你好|在吗|早上好|晚上好/, '你好呀！今天想先看哪一科？把题目拍给我，或者直接说哪里卡住了。'],
  [
    /谢谢|明白了|懂了|会了/,
    '太好了，你是自己想明白的。趁热打铁，用自己的话把关键的一步再说一遍，会记得更牢。',
  ],
]

export async function naturalReply(ask: ChatAsk): Promise<ChatReply> {
  // Lessons are tried only when the samples return null or undefined. A text found here goes out
  // without reasoning, even if thinking is enabled.
  const written = (await sampleReply(ask)) ?? (await lessonReply(ask))
  if (written) return { text: written }
  const question = ask.user.trim()
  // Topics come before pictures: a photo sent with a question about 方程 gets the equation reply.
  // The general photo reply is left for pictures whose text matches no topic.
  const known = TOPICS.find(([about]) => about.test(question))?.[1]
  const reasoning =
    ask.thinking?.type === 'enabled' ? '先弄清学生问的是什么，再决定从哪一步引导。' : undefined
  if (known) return { text: known, reasoning }
  if (ask.images.length > 0) {
    return {
      text: '照片我看清楚了。我们先从你最拿不准的那一题开始：**题目让你求什么？已经告诉了你哪些条件？** 用自己的话说一遍，我再陪你想下一步。',
      reasoning,
    }
  }
  return {
    text: '这个问题问到点子上了。我们把它拆成两小步：先说说题目里已经知道什么，再想想它和学过的哪个知识点有关。\n\n**你觉得第一步可以从哪里入手？** 说错了也没关系，我们一起改。',
    reasoning,
  }
}
