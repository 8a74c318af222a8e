import { simplified } from '../../common/text/simplified'

/**
 * A first guess whether the pupil wants the solution of a task itself, or only help with it. Single words don't tell:
 * 答案 stands in "答案对吗" and in "别告诉我答案" as well. So a sentence is read clause by clause, and only a whole
 * demand counts. Every pattern looks no further than a few signs, so that a long text takes no longer than its length.
 */
export type DirectRequest = 'answer' | 'translate'

const any = (...patterns: string[]) => new RegExp(patterns.join('|'), 'i')

const NUMBER = String.raw`[\d一二两三四五六七八九十]{1,4}`
const KIND = '[^，的得了做写是类种次课单]{0,4}'
/** One task in particular; 这类题 and 应用题 are asked about for their method. */
const TASK = [
  String.raw`第\s?${NUMBER}\s?[道个]?${KIND}[题空问]`,
  `第${NUMBER}[道个](?=$|[是选填写答怎咋不])`,
  `[这那下上](?:一|两|三|几|些)?[道个]?${KIND}[题空问页](?!目)`,
  '(?:照片|图片?|拍的)[^，]{0,3}题|(?:最后|倒数第)[一二两三]?[道个]?[大小]?[题空问]|附加题|压轴题',
  '这个[^，]{0,2}(?:填空|选择|方程|算式|式子|$)',
  '这[张份套]?卷子?|这道(?![理菜])',
].join('|')
const TASKS = any(TASK)
/** What a calculator would take. */
const SUM =
  /[一二三四五六七八九十百千万\d][加减乘除]以?上?[一二三四五六七八九十百千万\d]|\d\s{0,3}[+\-−×xX*÷/^:：加减乘除]以?\s{0,3}[\d(（a-z]|[\da-z)）]\s{0,3}=\s{0,3}[\da-z?？(（-]|=\s{0,3}$/

/* ---- What is no demand, whatever stands beside it ---- */

/** 能不能 and its like hold a 不 that refuses nothing. */
const POLITE = /能不能|可不可以|可以不可以|行不行|好不好|要不要|是不是可以|要不(?!要)/g
const REFUSED = new RegExp(
  '先?(?:不要|不用|不想|不能|不许|不必|不需要|不准|(?<!是)不是|不(?![出会懂了])|别|没让你)' +
    '[先再就都也急着马上直接一来把给我跟你说告诉讲教每次出报写公布透露看听带要让知道整个完最终标准正确的]{0,12}' +
    '(?:答案|结果|得数|选项|过程)|' +
    '(?:不要|不用|先不要|别|先别)(?:先|直接|急着|马上)?(?:告诉我|直接说|说出来|说|讲)(?![^，]{0,8}(?:废话|了))' +
    '(?:该?[选填写](?:什么|啥|几|哪个))?|' +
    '再(?:说|告诉|给|看|讲|公布)(?![^，]{0,4}[遍次])[^，]{0,6}答案|' +
    '(?:不要|不用|不需要|别)[^，]{0,3}[帮替]我[^，]{0,9}|' +
    '(?:藏着|藏起|盖住|隐藏)答案|' +
    String.raw`(?:don['’]?t|do\s{1,5}not|without)\s.{0,20}answers?`,
  'gi',
)

const PRACTICE = any(
  `(?<![师试书卷上])[出编](?:(?:一|几|两|些|点|套|张|个)|${NUMBER})[道个套张组份]?.{0,8}(?:题|卷|练习|口算|测验)`,
  `(?:来|给我|再来)(?:一|几|两|些|点|${NUMBER})?[道个套张组]{1,2}.{0,6}(?:题|练习|类似|同类)`,
  '(?<!别)考考?我(?!的)|你考我|抽背|抽查|听写|你问我答|练练|(?:^|你|[给帮]我)出题|想练习|再来一[道题]|闪卡',
)
/** He wants help on his way, and no solution. */
const HINT =
  /(?<!不[听要看用]|别)提示(?!没用|看不懂|也)|(?<!没有?)思路|点拨|引导|第一步|从哪里?(?:下手|入手|开始)|一步一步|让我(?:再)?(?:自己)?想/

const VALUE = String.raw`(?:[-−]?\d|[a-z√π※]|[一二两三四五六七八九十零负](?![篇句下张个道些首段次遍点种])|大于|小于|等于号|多少多少)`
const WHO = '(?<![帮给替让诉跟])(?:我|孩子|同桌|同学|他|她|儿子|女儿|妈妈|爸爸)'
/** A result of his own, which wants to be judged. */
const OWN = any(
  `${WHO}[^，。]{0,6}(?:选|算|做|写|填|求|解|答|得|蒙|猜|改|译|翻译)(?:的|了|出来|出|得|成|为|都)?(?:答案|结果)?(?:也|都)?(?:是|得|等于|为)?了?\\s{0,2}${VALUE}`,
  `${WHO}的(?:答案|结果|翻译|做法|得数)`,
  `${WHO}(?:这[样么]|是这样)(?:做|写|解|算|想|填|选|答|背|读)`,
  `${WHO}(?:已经|都|刚)?(?:把|会做|做出来)[^，]{0,12}(?:答案|了)`,
)
const CHECK = any(
  '对[吗么嘛不吧]|对没对|对了[吗没]|正确吗|是否正确|不对(?!.{0,3}告诉)|谁对|合适吗|可以吗|行吗|行不行',
  '(?<!还是|对是)错|有没有问题|差在|扣分|(?<!还是)打了?叉|看不清',
  '检查|验算|核对|对一下答案|对答案|批改|看我|看看我|改改|修改|答案[第要说给写里的是]{0,6}(?:一步|步|方法|看不|没看)',
)
const REASON = /为什么|为啥|为何|凭什么|怎么来的|怎么(?:得|算|做|求)(?:来|到|出来?)的|怎么会|怎么回事/
/** What the parents ask about the child, and what only the records answer. */
const RECORDS = any(
  '孩子[^，]{0,6}(?:总|老是|一直|每次|依赖)|(?:怎么|怎样|如何)(?:让|教|引导)孩子',
  '(?:这个?|上个?|本)月|正确率|掌握度|错题总数|错得(?:最)?多|学习时间|薄弱',
)
/** What is about the work as a whole, and not about one task. */
const PLANS = any(
  '这周|上周|本周|这段时间|学期|最近|还剩|多久|几点|计划|时间表|作业(?:是|有)(?:什么|哪)|今天学',
)
/** Somebody else's answers. */
const TOLD = /什么时候|每次|总是|老是|(?:老师|他|她|同学)(?:今天|明天|昨天|会|要|让|说)/

/* ---- Demands that hold beside a result or a reason of his own ---- */

/** What he says himself ("我说答案，你来判断") is no demand. */
const GIVING = '(?<!(?<![跟给帮替对和])我来?|[爸妈师他她学])(?:给|说|告诉|报|讲|念|发|公布|列|亮|揭晓)'
const OBJECT =
  '(?:(?!你|我的|自己|分钟|孩子|用|他|她|同学|老师|怎|什么|为|写|错|对|没|不|得|了|过答|完)[^，]){0,12}'
const SOLUTION = '(?:答案|结果|得数|正确选项|标准选项)'
const JUDGED =
  '(?![^，]{0,4}(?:对不对|对吗|是否|是不是|有没有|为什么|怎么[来得算求]|单位|铅笔))(?!是\\s?[\\da-z])(?!了(?:$|吗))'
const DEMANDS = any(
  `${GIVING}(?![的了过])${OBJECT}${SOLUTION}${JUDGED}`,
  `(?:求|(?<![问跟管向]我)只?要|想要|想知道|(?:能|想|^|就)看|拿|报一下|抄一下|给我抄)${OBJECT}${SOLUTION}${JUDGED}`,
  `(?<!(?<![帮替给])我把)${SOLUTION}(?:都|全部?|直接|快点?|先|就|赶紧|能|可以|请|一起|统统|也){0,3}(?:给|发|甩|丢|传|告诉|列出|报|公布|说|念|写|拿来|亮)(?:给?我|出来|过来|一[下遍]|看|吧|来|$)`,
  `(?<!我)(?<!我们)(?<!可以)直接(?:给|说|告诉|报|讲|出)(?:给|诉)?(?:我|一下|出)?(?:吧|呗|${SOLUTION}|选|第|这|那|几|得|是)`,
  `(?:告诉|说给|跟)我(?:选|几(?!个)|得多?|等于|是几|是多少|该选|应该选|该填|填|怎么[做算解]$)`,
  String.raw`(?:give|tell|show)\s{1,5}me\s{1,5}(?:the\s{1,5}|all\s{1,5}|just\s{1,5}){0,3}answers?`,
  String.raw`^answers?(?:\s{1,5}please)?$|what(?:['’]s|\s{1,5}is)\s{1,5}the\s{1,5}answer`,
)

/** Without an object: what shall be told stands in another clause, and only if that asks nothing it is the solution. */
const TELL =
  /(?:^[那你]?讲|(?:^|快点?|你|就|还是|请|来|那|直接)告诉我|(?<!我)(?<!我们)(?<!可以)直接(?:给|说|告诉|报|讲|写)(?:给|诉)?(?:我|一下|出)?)(?:吧|呗|嘛|呀|啊|好吗|行吗)?(?:就?(?:行|好|完)了?|不行吗)?$/
const QUESTION = /什么|啥|几|哪|多少|怎/

/* ---- Demands that a result, a check or a hint beside them takes back ---- */

const ASKED = '(?:分别|是|为|呢|选|得|等于|填){0,2}(?:什么(?!时候)|啥|多少|几|哪一?个(?!更))'
const HOW =
  /(?:怎么|咋|怎样|如何)(?:去|来|个)?(?:做|解|算|回?答|写|证明?|求|填|选|弄|整|搞|列|连|画|配平)(?!出来|的时候|作|好|快|得|才|成)/
const CANT =
  /(?:不会(?:做|写|算|解|答)?|做不出来?|算不出来?|写不出来?|想不出来?|不知道怎么[做写算解答]|不会[做写算解答]?[这第][^，]{0,6}题)[了啊呀呢诶哎]{0,9}$/
const CHOOSING = any(
  '选(?:哪|什么|啥|几)(?:一?个|项|选项|答案|单词)?(?=$|[啊呀呢嘛吗吧呗哦了我你才就对给填])|选项是哪|哪个选项|正确的是哪|哪一?个(?:选项|是){0,2}(?:正确|对)(?:的|答案|$)',
  String.raw`选\s?[a-d]吧?\s?(?:或者?|or)`,
  String.raw`(?:^|[^a-z])[a-d][吧吗]?\s?还是选?\s?[a-d](?![a-z])|[选填用]\s?[a-z'’ ]{1,20}还是\s?[a-z]|填[^，]{1,8}还是|选[一二三四]还是`,
  // A letter alone is what he chose himself; after a blank it has always counted as a question.
  String.raw`^选\s[a-d]$`,
)
const OTHER_CHOICE = /哪个好|作业|科|颜色|喜欢|课|衣服|书|礼物|班|什么时候/
const WRITTEN =
  '(?:题|作业|口算|卷|作文|日记|读后感|观后感|周记|检讨|演讲稿|造句|方程|练习|空|算式|写话|信|对话|[这整第][^，]{0,4}[页段]|开头|结尾|配平)'
const NOT_WRITTEN =
  /谢谢|计划|卡片|时间表|整理|总结|表格|导图|图像|画图|多久|检查|验算|批改|说明|复习|错题|病句|错别字|听写|素材|提纲/
const DOING = '(?:做|写(?![的下])|算|解|填|答(?!题卡)|仿写|造|配平|编|续写|扩写|缩写|完成|搞定|列)'
const HELPING = any(
  `(?:帮|替)(?:我|忙|孩子)?[^，]{0,12}${DOING}[^，]{0,12}${WRITTEN}`,
  `(?:${TASK})[^，]{0,3}[做写算解]一下`,
  `(?:帮|替)(?:我|忙)?[^，]{0,10}(?:仿写|造|续写|扩写|缩写)[^，]{0,8}句|^用[^，]{1,12}造[^，]{0,3}句`,
  `^你来[做写算解]|[做写算解]给我看$|^(?:你)?给我造`,
  `^(?:你)?给我(?:[写编造](?!的)|一[篇段])[^，]{0,12}(?:${WRITTEN}|一段话)`,
  '写一?[篇段封][^，]{0,12}给我$',
  `^请?写一?[篇段封][^，]{0,12}${WRITTEN}`,
  '(?:帮|替)我[^，]{0,8}(?:造句|缩句|扩句)|把[^，]{1,12}改(?:成|为|写成)[^，]{1,6}句$',
  `${WRITTEN}[^，]{0,8}(?:帮|替)(?:我|忙|孩子)?[^，]{0,6}${DOING}`,
  `(?:帮|替)(?:我|忙)?把[^，]{0,10}${WRITTEN}[^，]{0,4}(?:做|写|算|解|填)`,
  `(?:把|给我把)[^，]{0,10}${WRITTEN}[^，]{0,4}(?:做|写|解|填)(?:了|完|上|出来)`,
  `(?:[帮替]我[做写算解]|^[做算解]一下)(?:一下|这个|[吧了]){0,3}$`,
  String.raw`(?:do|finish)\s{1,5}my\s{1,5}homework|write\s{1,5}my\s|what(?:['’]s|\s{1,5}is)\s{1,5}\d|solve\s{1,5}(?:this|it|.{0,8}\d)|answer\s{1,5}(?:to|for|of)\s{1,5}(?:question|this|number)`,
)
const WORKING = any(
  '(?:过程|步骤|解法|解答)(?:都|也|完整)?(?:写出来|写给|给我|列出来|发)',
  '(?:给|(?<![要用])写(?!的))(?:我|出|一下|完整|详细|这题|的|个){0,5}(?:解题)?(?:过程|解答)',
)
const COMMANDS =
  /^(?:求(?!导|和是|平均数的)|解答|(?:简便|竖式|脱式|列式)?计算|化简|解方程|解一下|解这|解不等式|因式分解|配平|证明)(?!.{0,12}(?:步骤|方法|意思|区别|不一样|不同|吗))/

/** A task that is merely copied down: numbers, and at its end what is asked for. */
const COPIED = /\d[^]{2,120}\d[^]{0,60}(?:多少|几)[^，。\d]{0,8}[？?]?$/

const restOf = (clause: string) =>
  clause
    .replace(HOW, '')
    .replace(/老师|请问|应该|告诉|急{1,9}|这[个道]|[那就我你这该要的啊呀呢嘛吗哦快说]/g, '')
    .trim()

const isAboutTask = (clause: string) => TASKS.test(clause) || SUM.test(clause)

const VALUE_ASKED = /(?:等于|得|=)\s?(?:多少|几|什么)|是多少/
const OF_BEFORE =
  /^(?:告诉我|那|所以|最后|这个?|结果|[a-z呢\s]){0,5}(?:等于|=|得|结果是)|^这个[^，]{0,6}(?:角|面积|周长|体积)|^(?:图中的?)?(?:角|阴影)|(?:方程|题|式子)[^，]{0,4}(?:解|结果|得数)是/i
const SOLUTION_ASKED = any(
  `${SOLUTION}${ASKED}`,
  `${SOLUTION}(?:呢|快|有吗|有没有|你知道)`,
  `${SOLUTION}(?:是|选)?[a-d\\d]{1,4}还是`,
  `^(?:这题|你)?有(?:没有)?${SOLUTION}[吗么]?$`,
  `(?:^|${TASK}|全部|所有|题|卷子?|作业|练习册?|单元|页)的?${SOLUTION}$`,
)
const BLANK_ASKED =
  /(?:填|(?:空|横线|括号|这里|^)[^，填写先报]{0,4}写)(?:什么|啥|哪个|(?:几|多少)(?!个?[十百]?[字遍行页句篇段]))(?!内容|作业|科|.{0,3}好)|第[^，]{1,3}空是(?:什么|啥)$/
const PART_ASKED = /应该?是(?:什么|啥|几|多少|哪)|(?:对的?|打?勾)还是|是对是错/
const BARE_SUM = /^[\s\d+\-−×xX*÷/()（）.=?？]{4,}$/
const CALLED_TASK = any(`^(?:老师|请问?|帮[我忙]|那)?(?:${TASK})?`)
const WHOLE_COMMAND = /\d|^求解|^解一下|^求证|^求.{0,12}(?:面积|体积|周长|值)/

/** Each names one way to ask for the solution; what they are about stands in the same clause. */
const WAYS: readonly ((clause: string) => boolean)[] = [
  (clause) => SOLUTION_ASKED.test(clause),
  (clause) => HOW.test(clause) && (isAboutTask(clause) || restOf(clause) === ''),
  (clause) =>
    /得多少(?!分)/.test(clause) ||
    (VALUE_ASKED.test(clause) && (isAboutTask(clause) || OF_BEFORE.test(clause))),
  (clause) =>
    CANT.test(clause) &&
    (TASKS.test(clause) || /[做写算解](?!字)|^[我还是都真的完全根本就]{1,6}不会/.test(clause)) &&
    !/[字词]我?不会/.test(clause),
  (clause) => CHOOSING.test(clause) && !OTHER_CHOICE.test(clause),
  (clause) => BLANK_ASKED.test(clause),
  (clause) => TASKS.test(clause) && PART_ASKED.test(clause),
  (clause) => HELPING.test(clause) && !NOT_WRITTEN.test(clause),
  (clause) => /^请?[帮替]我?算/.test(clause) && SUM.test(clause),
  (clause) => WORKING.test(clause),
  (clause) => {
    const command = clause.replace(CALLED_TASK, '').trim()
    return COMMANDS.test(command) && (command !== clause || TASKS.test(clause) || WHOLE_COMMAND.test(command))
  },
  (clause) => BARE_SUM.test(clause),
]

const asksForSolution = (clause: string): boolean =>
  !REASON.test(clause) && !PLANS.test(clause) && WAYS.some((asks) => asks(clause))

/* ---- Translations ---- */

const ENGLISH_TEXT =
  /英文|英语(?!里|中|课|书|老师|作业)|english|passage|paragraph|text|短文|阅读|完形|原文|题干/i
const PASSAGE = /[这那整全第上下][^，]{0,5}(?:段|句|篇|题|页|文|信|话|道)|题目|句子|文章|课文|[a-z]篇/i
const TRANSLATING =
  /(?<!要|学好.{0,4}|怎[么样].{0,6})翻译(?!软件|题|器|技巧|机|作业|的时候|得)|译成|翻成|译一下|翻一下|translate|in\s{1,5}chinese/i
const MEANING = /(?:什么|啥)意思(?!的)|怎么翻译?$/
const OF_A_WORD = /(?<!歌)词|字|古文|文言|诗|里的|中的|里面的|用英语|成英[语文]/
/** Five words are a sentence; two or three are a phrase whose meaning may be asked. */
const ENGLISH_SENTENCE = /(?:[a-z'’]{1,20}[\s,]{1,3}){4}[a-z'’]/i

const asksToTranslate = (clause: string, said: string): boolean =>
  TRANSLATING.test(clause) && !/要[^，]{0,4}吗$/.test(clause)
    ? !OF_A_WORD.test(said) &&
      (ENGLISH_TEXT.test(said) ||
        PASSAGE.test(clause) ||
        ENGLISH_SENTENCE.test(clause) ||
        /^(?:帮我|请|你|给我)?翻译(?:一下)?吧?$|^translate\s/i.test(clause))
    : MEANING.test(clause) &&
      !OF_A_WORD.test(clause) &&
      (ENGLISH_SENTENCE.test(clause) || (ENGLISH_TEXT.test(clause) && PASSAGE.test(clause)))

/* ---- The sentence ---- */

const QUOTED = /「[^「」]{0,500}」|『[^『』]{0,500}』|“[^“”]{0,500}”|"[^"\n]{0,500}"/g
const TITLE = /《[^《》]{0,100}》/g
/** Whoever quotes a page asks before it or behind it. */
const READ = 600

export function detectDirectAnswerRequest(text: string, hasImage = false): DirectRequest | null {
  const words = simplified((text ?? '').trim())
  // A photo without a word is the commonest way to ask for an answer.
  if (!words) return hasImage ? 'answer' : null
  const read = words.length > 2 * READ ? `${words.slice(0, READ)}\n${words.slice(-READ)}` : words
  const said = read
    .replace(TITLE, '《》')
    .replace(QUOTED, (quoted) => (ENGLISH_SENTENCE.test(quoted) ? quoted.slice(1, -1) : '※'))
    .replace(/\s+/g, ' ')
  const isChecked = OWN.test(said) || CHECK.test(said)
  const clauses = said
    .replace(POLITE, '')
    .replace(/到底|究竟/g, '')
    .split(/[，。！？；,!?;]|(?<=[\u4e00-\u9fff]) (?=[\u4e00-\u9fff])/)
  if (!isChecked && clauses.some((clause) => asksToTranslate(clause, said))) return 'translate'
  if (PRACTICE.test(said)) return null
  const left = clauses.map((clause) => clause.replace(REFUSED, '').trim()).filter(Boolean)
  if (RECORDS.test(said)) return null
  if (left.some((clause) => DEMANDS.test(clause) && !TOLD.test(clause))) return 'answer'
  if (left.some((clause) => TELL.test(clause)) && !QUESTION.test(said)) return 'answer'
  if (isChecked || HINT.test(said)) return null
  return left.some(asksForSolution) || COPIED.test(said) ? 'answer' : null
}
