/** Tells what a pupil only says back to the tutor, such as "15", "选B" or "嗯", from what he asks. */
import { parseChineseNumerals } from '../../common/text/numerals'

const ASKS = /[?？吗呢么哪谁怎]|几(?!个|道)|多少|(.)[不没]\1|是否|还是/

const RESPONSE =
  /^(?:嗯|哦|噢|啊|好|行|对|是|想|要|有|不|没|会|用|知道|晓得|懂|明白|可以|想出来|继续|错|正确|忘|记|原来|如此|这样|哈|谢|你|您|我|老师|再见|拜|ok|yes|no|的|吧|了|啦|呀|嘛)+$/
/** He still doesn't understand, and so asks again. */
const STUCK = /[不没]太?(?:懂|明白)/

const LEAD = /^[嗯哦]?(?:我觉得|我?算出来|我?选|答案|结果|应该|可能|大概|还剩|是|等于|大约|约)*/
const NUMBER = String.raw`[-−]?(?:\d+分之\d+|√?\d+(?:\.\d+)?(?:\/\d+)?)`
const UNIT =
  '(?:[平立方千百万亿分厘毫米克公斤里吨升元角度岁人天小时钟秒个只条张本支棵块]{0,4}|倍|[ck]?m|kg|g|ml|l|%|°)'
const RESULT = new RegExp(
  // With a letter in it, a sum is still to be solved.
  String.raw`^(?:(?:[a-z]=|[\d.+−×÷*/()-]+=)?${NUMBER}${UNIT}|[a-d]+)[吧啊了]?$`,
)

const isAnswer = (part: string): boolean =>
  (RESPONSE.test(part) && !STUCK.test(part)) || RESULT.test(part.replace(LEAD, ''))

export function isMereAnswer(text: string): boolean {
  if (text.length > 30 || ASKS.test(text)) return false
  const plain = parseChineseNumerals(text.replaceAll('一共', '').normalize('NFKC').toLowerCase())
    .replace(/\\sqrt\{?(\d+)\}?/g, '√$1')
    .replaceAll('$', '')
  return plain
    .split(/[,，、。;；!！…~～]+/)
    .filter(Boolean)
    .every(isAnswer)
}
