/** The marks of a teacher: × and √ count something only where something stands beside them to be counted. */

const TICKS = '√✓✔☑'
const SIGN = /[√✓✔☑×✕✖✗✘]/g
/** A green tick often only decorates; a cross never does. */
const EMOJI =
  /(?:(?<=(?:题|[\d)）=:：]) ?)✅|✅(?= ?(?:第|[\dA-Za-z$]))|❌)\ufe0f?(?![^\n。！；，,]{0,16}(?:[对错]|正确|不是|不能))/gu
const TEX =
  /\$\s*\\(times|surd|checkmark)\s*\$|(?<=[(（]\s?)\\(times|surd|checkmark)(?=\s?[)）])|\\(checkmark)(?![A-Za-z])/g

/** How much beside a sign is looked at. */
const NEAR = 12
const OPERAND =
  /^(?:\d|…|[(（](?!\p{Script=Han}[^+\-−×÷()（）]{0,10}(?:[)）]|$))|[□π|√∛∠△$\\{[]|[A-Za-z]{1,2}(?![A-Za-z]))/u
const NEXT_ITEM = /^\s*(?:第|[(（]\d{1,2}[)）]|[①-⑳]|\d{1,2}(?:[、．:：]|\.(?!\d)))/
const ITEM = /[①-⑳]\s?$|(?:^|[^\d.√])(?:[(（]\d{1,2}[)）]|\d{1,2}[.、．:：]|第[^，。\s]{1,8}[题问空个句])\s?$/
const QUESTION = /(?:第[^，。\s]{1,8}|\d|小)[题问空]\s?$/
const DRAWN = /[打画划](?:上|了?一?个|了|成)?\s?["“”'‘’「『(（]?$/
const EXPLAINED = /^["”’」』]?\s?(?:表示|代表|指的?是)/
/** 你做对了✓ says it already. */
const SAID = /(?:[做答写算][对错]了|题[对错]了?|正确|错误)[！!。]?\s?$/
const LISTED_BEFORE = /[+\-−÷><=＋－＞＜＝]["”’」]?\s?(?:[、,，]|或者?|和|还是)?\s?["“‘「]?$/
const LISTED_AFTER =
  /^["”’」]?\s?(?:[、,，]|或者?|和|还是|而?不是|而是)\s?(?:应该是|应该写|要写|改成|不是|而是)?\s?["“‘「]?[+\-−÷><=＋－＞＜＝]/

function isRoot(before: string, after: string): boolean {
  if (!OPERAND.test(after)) return false
  // A ticked option or the next question of a list.
  if (/^[A-Z][.、．]/.test(after) || (ITEM.test(before) && NEXT_ITEM.test(after))) return false
  return !after.startsWith('√') || isRoot('√', after.slice(1))
}

function isProduct(before: string, after: string): boolean {
  const next = after.trimStart()
  // A cell of its own
  if (/\|\s*$/.test(before) && /^\s*\|(?:[\s√×✓✗]|$)/.test(after)) return false
  if (LISTED_BEFORE.test(before) || LISTED_AFTER.test(after)) return true
  if (/^\s?[的了]/.test(after)) return false
  if (!/^[\p{L}\p{N}]/u.test(next) && !OPERAND.test(next)) return false
  if (next.startsWith('√') && !isRoot('', next.slice(1)) && !/^√ ?[\d(（A-Za-z□π]/.test(next)) return false
  if (QUESTION.test(before) && (NEXT_ITEM.test(after) || !/^\d/.test(next))) return false
  if (ITEM.test(before) && (NEXT_ITEM.test(after) || /^\p{Script=Han}/u.test(next))) return false
  if (/[\p{L}\p{N})）\]}%°²³′'$|□]\s?$/u.test(before)) return true
  return /^\d/.test(after) || /^[ \t]*\d+[ \t]*(?:\n|$)/.test(after)
}

/** Ticks and crosses as words; what is left of × and √ is calculated. */
export const readTicks = (text: string): string =>
  text
    .replace(TEX, (_, a?: string, b?: string) => ((a ?? b) === 'times' ? '×' : '✓'))
    .replace(EMOJI, (mark) => (mark.startsWith('✅') ? '✓' : '✗'))
    .replace(SIGN, (sign, at: number, whole: string) => {
      const before = whole.slice(Math.max(0, at - NEAR), at)
      const after = whole.slice(at + 1, at + 1 + NEAR).replace(/^\ufe0f/, '')
      const right = TICKS.includes(sign)
      if (sign === '√' && isRoot(before, after)) return sign
      if ('×✕✖'.includes(sign) && (sign !== '✖' || /[\d)）]\s?$/.test(before)) && isProduct(before, after))
        return '×'
      if (DRAWN.test(before) || EXPLAINED.test(after)) return right ? '勾' : '叉'
      if (SAID.test(before) && /^\s*(?:$|[\n。！!，,])/.test(after)) return ''
      return right ? ' 对 ' : ' 错 '
    })
