/** Words that say in which way a homework is worked on. */
import { withoutTitles } from './bookTitles'
import type { TypeCode } from './types'

/** 背 without learning: the back, what is behind, and what is carried there. */
const BACKS =
  /背(?:影|景(?!诗)|后(?!面)|心(?!经)|包|带|脊|叛|阴|负|离|着|篓|光|起(?!来)|上(?!面)|面(?!试)|部(?!分)|书包)|[后手](?=背(?:[的上有很疼痛，,。\s]|$))背|[脊驼靠椅违]背/g

/** What a homework begins with says what it is: of "预习第三课，抄写生字" the first counts. */
const WORDS: Readonly<Record<Exclude<TypeCode, 'paper' | 'other'>, RegExp>> = {
  recite: /背|\b[Rr]ecite\b/,
  preview: /预习/,
  copy: /(?<!手)抄|\b[Cc]opy\b|默写|默画|听写|练[^，。\n]{0,4}字|毛笔|大字|书法|描红|字帖|习字|生字本|写字(?!母)|写(?=[^，。\n]{0,8}(?:生[字词]|类字|单词))|(?:生字|生词|词语|单词)[^，。]{0,6}写|每个写/,
  essay:
    /作文(?!书)|习作|日记|周记|写话|练笔|游记|读后感|观后感|[缩扩仿续改]写(?!错)|写一[篇封段]|小论文|演讲稿/,
  reading:
    /\b(?:[Rr]ead|[Ll]isten)\b(?! and)|朗[读诵]|诵读|听读|跟读|配音|口语|绘本打卡|(?<!(?<!语)文)阅读(?!理解|短文|测|题|练习|训练|专|部分|材料|[\d一二两三四五A-D]{1,2}篇)|(?<![阅朗诵听跟默导解早])读(?!并?背|后感|音|数|题|写|作|者|报告|理解)|^《》第.{1,4}[章回节]|(?:^|[，,。\s])看(?!图|拼音|.{0,12}(?:视频|微课|电影|新闻|纪录片)|[一了]?[看下])/,
}
const PAPER =
  /卷|检测|周报|作业本|练习(?!\p{Script=Han}{0,3}[琴笛箫鼓舞跳跑唱球])|习题|口算|阅读|看拼音|完形|填空|学案|(?<![主话标问]|专(?=题学))题(?![目材])|页|P\s?\d/iu
const OTHER =
  /手抄报|小报|春联|承诺书|回执|问卷|思维导图|画|PPT|平台|专题学习|手工|橡皮泥|制作|剪|做(?:一[个张份]|饭|[^，。]{0,4}菜)|观察|采访|实践|活动(?!园|手册|单)|整理|填写|家务|扫地|洗|种|浇|跳绳|运动|游泳|[篮足排羽乒]\p{Script=Han}{0,2}球|锻炼|仰卧|俯卧|跳远|拍球|琴|笛|鼓|听(?!写|力|读|课)|舞|下棋|跑|唱|准备|复习|打扫|运球|欣赏|绘制|自制|统计|搜集|收集|采集|测量|实验(?!班|小学)|做(?=[^，。]{0,4}(?:伞|灯|模型|玩具))|捏|看|摆|带|秋游|春游/u

/** 把作文抄一遍: what it is done with says less than what is done. */
const DONE_WITH = /把[^，。\n]{1,20}?(?=抄|背|默写|读|预习)/g

/** The way in which a text says to work, as "背诵《春晓》" does. */
export function codeInWords(text: string): TypeCode | undefined {
  const words = withoutTitles(text).replace(BACKS, '　').replace(DONE_WITH, '')
  const [first] = (Object.entries(WORDS) as [TypeCode, RegExp][])
    .map(([code, named]) => ({ code, at: words.search(named) }))
    .filter(({ at }) => at >= 0)
    .sort((a, b) => a.at - b.at)
  return first?.code ?? (PAPER.test(words) ? 'paper' : OTHER.test(words) ? 'other' : undefined)
}
