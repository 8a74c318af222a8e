import { EXERCISE_HEROES } from '../../common/text/heroes'
import { lexicon, withGaps } from '../../common/text/lexicon'
import { simplified } from '../../common/text/simplified'

/**
 * A first guess whether the pupil wants the solution of a task itself, or only help with it. It is one more hint to a
 * model that judges by itself: a miss costs little, a false alarm withholds help. So a message that is misread is mended
 * by a word of the table or by a rule, and never by a special case.
 */
export type DirectRequest = 'answer' | 'translate'

/**
 * What the words of a message are there for. Those under `~` say nothing; `ref` points to one exercise, `about` speaks of
 * an answer that is known, `own` of what the pupil found himself, `them` of what others do, `story` tells what happens in
 * exercises, and `point` and `hint` ask for something else than the solution.
 */
const find = lexicon(`
~          的 了 吧 呢 啊 呀 嘛 吗 哦 哈 啦 呗 诶 哎 嗯 就 是 为 我 你 您 请 请问 老师 快 快点 赶紧 急 那 都 也 还 先 能 会
~          可以 应该 该 到底 究竟 一下 下 又 很 真的 实在 完全 根本 最后 所有 全部 一起 分别 现在 完整 把 个 出来 完 给
~          太难 太难了 好难 能不能 可不可以 行不行 好不好 要不要 可以吗 行吗 好吗 不行吗 还是不 还是没
~          please can you could the me just all is to in for it this
ref        这*题 那*题 第#*题 上一题 下一题 下*道题 最后*题 倒数*题 剩下*题 后面*题 #题 附加题 压轴题 照片*题 图片*题
ref        这个 那个 这几个 这道 这页 这一问 这问 这*空 这*卷 这个式子 这个算式 这个方程 这个图形 这个三角形 这个角 这个圆
ref        这道选择 这道填空 这道判断 这道应用 这些选择 这些填空 这些判断 第#个 第#道 第#问 第#小问 第#空 第#页 #页 #个空 单元卷 下面 下列 图中 阴影 这里
ref        括号里 横线上 圆圈里 空格 空格里 number question
-          这类题 这种题 这类*题 这种*题 这类 这种 第#单元 第#课 第#步 这个字 这个词 这个词语 这个单词 这个成语 这个公式
-          这个定理 这个知识 这个符号 这个答案 这个结果 这个句子 这个星期 那个字 那个词 这里面 括号里面 题目里 题目中
-          做题 这道理
task       题目 选择题 填空题 判断题 应用题 计算题 证明题 阅读题 大题 小题 选项 单选 空 完形 阅读理解 方程 方程组
task       不等式 算式 式子 卷子 试卷 练习册
-          空气 试卷要 填空题要 选择题有
figure     面积 周长 体积 角 边长
-          面积公式 周长公式 体积公式 角色
sum        #+# #-# #×# #÷# #/# #x #加# #减# #加#分之# #减#分之# #乘# #除以# #乘以# #*times*#
equals     = =? 等于
-          等于号
value      等于多少 等于几 得多少 得几 是多少 是几 结果多少 多少度
-          得多少分 是几年级
story      ${EXERCISE_HEROES} 两车 两人 两队 两地 每人 平均每 平均分 分到 分给 送给 借走 买了 买来 花了 付了 找回 卖出 卖了
story      运来 运走 修了 没修 种了 摘了 飞走 游走 上车 下车 相遇 追上 原来 还剩 剩下 还差 相差
-          甲骨 甲级 甲虫 乙级 原来是 原来如此 还剩什么 多少时间 多少作业
letter     a b c d x y
pick       选a 选b 选c 选d
answer     答案 得数 结果 正确选项 标准答案 参考答案 answer answers
about      什么是 什么叫 没有答案 答案上 答案里 答案写 答案第 答案要 答案可以 答案能 答案栏 答案不 答案和 答案跟 答案错 答案对
about      答案是对 答案是不是 答案是怎么 答案一样 答案解析 答案出来 答案有问题 答案说要 答案印 答案我自己 标准答案没
about      公布答案 看了答案 看完答案 发的答案 给的答案 说的答案 你说答案是 结果要 结果不 结果和 结果怎么 结果是怎么
about      选举结果 考试结果 比赛结果 批改结果
demand     你来写 你来做 你来算 做给我 答案写出 答案写一下 求答案 求解 讲吧 直接说 直接讲 直接给 直接给我 直接给出 直接告诉 直接告诉我 直接报 你告诉我 快告诉我
demand     还是告诉我 解答一下 解题过程 解题步骤 完整过程 过程给我 过程写给 把过程 给过程 do*for*me do*my write*my solve
-          直接说我 直接讲我 不给过程 你告诉我方法
give       给我 给我讲一下 只给 给个 给出 给我看 告诉 告诉我 说 说出 说一下 讲 讲一下 讲讲 报 念 发 发我 甩 丢 亮 出 列出 拿 拿来
give       抄一下 给我抄 让我抄 打出来 写出来 写一下 give tell show
-          说明 说话 说法 说说 说的 说过 说了 小说 听说 解说 再说 再讲 讲解 讲的 讲过 给我讲 给我解释 给点 发现 发生
-          报纸 报告 手抄报 告诉了 告诉你
want       看 看看 看一眼 看一下 给我看一眼 给我看一下 要 要个 只要 想要 就要 想知道 有 有没有
-          看图 看书 看法 看来 看着 看见 看到 看完 看了 看不 看懂 没看 好看 主要 重要 要求 要点 需要 要写 要交 要注意 要不
-          只有 有什么 有点 有趣 有关
blank      多多少 少多少 选项是哪 填什么 填啥 填几 填多少 填哪 写啥
how        怎么 咋 怎样 如何 how
-          怎么办
do         做 写 算 解 答 求 填 画 列 连 整 弄 搞 证 证明 求证 回答 解答 完成 搞定 配平 化简 计算 简算 因式分解
do         列式 列式子 列方程 列算式 做了 写了 改成 改为 do
-          写作业 写字 写法 做法 解法 做饭 做人 画画 解释 整理 整个 列表 计算器 求导 求你 求求 求平均数 改成了
what       什么 啥 几 多少 哪 哪个 哪一个 哪项 哪些 几个 多少个 what
-          什么时候 什么样 什么地方 什么好 哪个好 哪里 哪儿 哪科 哪门 哪一门 多久 多少天 几岁 几点 几天 几次 几年 几月
-          几年级 几项 几道 几页 几步 几段 几分 几百 几个字
choose     选
-          选择 选修 选举 选为 选了 选做 选材 选班 选课 选社团 选颜色 选礼物
or         还是
either     哪个对哪个错 哪些对哪些错 对还是错 对的还是错 打勾还是 打对还是 大于还是 大于号还是 #还是#
cant       不会 不会做 不会写 不会算 不会解 不会呀 做不出 算不出 写不出 想不出 选不出 不知道怎么
-          不会写字 字我不会写 不会骑 不会错 不会轻易
help       帮我 替我 帮忙 帮 教我做
essay      扩句 缩句 作文 日记 周记 读后感 造句 造个句 造*句子 仿写 扩写 缩写 续写 一段话 一段 一篇 一封信 编*故事 开头 检讨书 essay
homework   作业 口算 句子 homework
-          写作文 作业是 作业多 作业要
use        用
refuse     不要 别 不用 不需要 不想 不能 不许 不必 不准 不看 不给 不让 不说 不抄 不是要 没有 没给 没告诉 做完再 don't without
-          别人 特别 别的 别废话 别啰嗦 别讲 别考 不要讲 不用讲 不用解释 不想听 不想算 不想写 不想想
check      对吗 对不对 对没对 对了吗 对吧 不对 谁对 正确吗 是否 检查 批改 批一下 验算 核对 对答案 帮我对 帮我看 你帮我看看
check      看我 改改 修改 意见 打个分 得几分 扣分 确定 错了 错在 哪里错 有没有错 错别字 差在哪 有问题 正常吗 这样可以吗 这样翻译
check      怎么样 是吗 是吧 没错吧
-          是对是错 帮我看看这题 帮我看看这段
why        为什么 为啥 凭什么 怎么来 怎么得 怎么会 怎么回事 怎么想到 怎么推 怎么算出来 哪来的
-          为什么我不会 为什么我算不出
own        我选 我算 我写 我填 我做 我答 我得 我猜 我背 我说 我看 我把 我翻译 我的 我觉得 我认为 我知道 我会 我告诉 我自己
own        自己 做完了 写完了 我在想 我还剩 我还差 我解出 我解得 我求出 我求得
-          我算了 我算不 我写不 我做不 我选不 我说不 我看不懂 我的妈妈 我的爸爸
point      考什么 考的 在问 问什么 要我们求 条件 知识点 什么题 类型 内容 关系 特点 区别 不同 不一样 注意 方法 公式 规则
point      格式 题材 角度 意思 单位 作用 素材 理解 排除
hint       提示 思路 步骤 一步一步 第一步 引导 自己想 我想想 再想想
-          不听提示 不要提示 提示没用 没思路
drill      出一 出两 出几 出个 出十 出# 出道 出点 出题 来几 来点 来道 再来一 给我# 再给我 给我来 考我 考考 听写 猜猜 抽背 练练
drill      类似 同类
-          别考我 给我一篇 给我一段 给我一个答案
report     这个月 这个月*题 本月 这周 上周 正确率 掌握度 薄弱 错题 平均分 进步 每次 总是 老是 总问 一直 孩子不
-          平均分给 平均分成
day        今天 明天 最近 成绩 计划 总结 第#项
them       他 她 同学 同桌 朋友 孩子 妈妈说 爸爸说 妈妈给 给老师 老师说 老师给 老师公布 老师昨天 老师今天 老师明天 你说的 你给的 你上次
them       你刚
-          其他 他们相距 老师说的 老师给我 同桌都写完
translate  翻译 翻成 帮我翻一下 翻一下这 译成 译一下 译文 中文意思 汉语 translate chinese
-          翻译软件 翻译作业 翻译的时候 翻译句子时 要翻译
meaning    什么意思 啥意思 是什么意思 讲了啥 讲了什么 讲的什么 讲的是什么 怎么翻译 中文怎么说
english    英文 英语 这*英*题 短文 阅读 原文 题干 passage text paragraph english
-          英语里 英语中 英语课 英语作业 英语怎么 用英语
text       第#段 段 篇 句 文章 课文
word       字 词 单词 成语 诗 古文 文言
-          歌词 被字句 把字句
`)

/** A rule in each line: the kinds of words in the order of a clause, where … is whatever stands between. */
const rules = (text: string): RegExp[] =>
  text
    .trim()
    .split('\n')
    .map((rule) => {
      const parts = rule.split(' ').map((part) => {
        const kinds = part.replace(/[$^?]/g, String.raw`\$&`).replaceAll('/', '|')
        return part === '…' ? String.raw`(?:\S+ ){0,4}` : `(?:${kinds}) `
      })
      return new RegExp(` ${parts.join('')}`)
    })

/** 先别告诉我答案 */
const REFUSALS = rules(`
refuse … give/answer/demand/help/want
`)

/** These hold whatever else is said: 我算的是3，告诉我答案. */
const DEMANDS = rules(`
demand
give … answer/value
want … answer
answer … give
give … choose … what
`)

/** These may as well be about a result of his own, a concept or a plan. */
const ASKS = rules(`
answer what/value
what … answer
answer … ref
^ answer $
ref/task/homework … answer $
ref how … do/choose
ref want how do
how do ref
equals … how do
^ how do $
ref what $
ref do what $
what ref $
blank
story … what
what … story
choose what $
ref/equals … or
use … or … ref
letter or letter/pick
pick or pick/letter
^ choose letter $
choose … or choose
either
ref … cant
cant … ref/task
^ cant $
help … do/give … ref/homework/essay/task/sum/text
help … ref/homework/essay/task/text … do
ref/homework/essay/task … help
help do $
^ do … ref
give … ref $
ref … do/give $
do … sum/letter
^ do … equals
^ do $
sum … value
^ do value $
equals … do $
sum … equals $
sum … equals what
what … equals
ref/letter/task … value
ref/letter/task … equals $
^ value $
^ figure value
figure value $
do … figure
give … essay
essay … give
help essay
use … essay
^ do essay
`)

/** The kinds of the words in a clause between ^ and $, any others as a question mark: what the rules are compared with. */
export function kindsOf(clause: string): string {
  const kinds = withGaps(clause, find(clause)).map(({ kind }) => kind)
  return ` ${['^', ...kinds.filter((kind) => kind !== '~'), '$'].join(' ')} `
}

const has = (said: string, ...kinds: string[]) => kinds.some((kind) => said.includes(` ${kind} `))
const fits = (clause: string, among: readonly RegExp[]) => among.some((rule) => rule.test(clause))

/** A task that is merely copied down: numbers, and at its end what is asked for. */
const COPIED = /\d[^]{5,120}\d[^]{0,60}(?:多少|几)[^，。\d]{0,8}[？?]?$/
const QUOTED = /《[^《》]{0,100}》|「[^「」]{0,500}」|『[^『』]{0,500}』|“[^“”]{0,500}”|"[^"\n]{0,500}"/g
/** Five words are a sentence; two or three are a phrase whose meaning may be asked. */
const ENGLISH = /(?:[a-z'’]{1,20}[\s,]{1,3}){4,40}[a-z'’]{1,20}[.?!]?/gi
/** Whoever quotes a page asks before it or behind it. */
const READ = 600

export function detectDirectAnswerRequest(text: string, hasImage = false): DirectRequest | null {
  const words = simplified((text ?? '').trim())
  // A photo without a word is the commonest way to ask for an answer.
  if (!words) return hasImage ? 'answer' : null
  const read = words.length > 2 * READ ? `${words.slice(0, READ)}\n${words.slice(-READ)}` : words
  const isChinese = /\p{Script=Han}/u.test(read)
  const said = read
    .replace(QUOTED, (quoted) => (quoted.search(ENGLISH) < 0 ? '※' : quoted.slice(1, -1)))
    .replace(ENGLISH, (sentence) => (isChinese ? '英文' : sentence))
  const clauses = said.split(/[，。！？；,!?;\n]/).map(kindsOf)
  const all = clauses.join('')

  const isTranslation = clauses.some(
    (clause) =>
      (has(clause, 'translate') && !has(clause, 'how')) || (has(clause, 'meaning') && has(all, 'english')),
  )
  if (isTranslation && !has(all, 'check', 'word', 'own', 'report')) return 'translate'
  if (has(all, 'drill', 'report')) return null
  const open = clauses.filter((clause) => !has(clause, 'them') && !fits(clause, REFUSALS))
  const isAbout = (where: string) => has(where, 'check', 'why', 'own', 'about', 'hint', 'meaning', 'point')
  if (open.some((clause) => !isAbout(clause) && fits(clause, DEMANDS))) return 'answer'
  if (isAbout(all) || has(all, 'day')) return null
  return open.some((clause) => fits(clause, ASKS)) || COPIED.test(said) ? 'answer' : null
}
