/** What stands in a message of the class beside the text that is to be learnt or copied. */
const ABOUT_TASK_RE =
  /背|抄|默写|听[写读]|组词|签[字名]|[检抽]查|过关|打卡|录[音像视]|视频|熟读|朗读|作业$|^(?:语文|英语|数学|[上下]?周[一二三四五六日末]|[明今]天)$|[一二两三四五六\d]\s?遍$|书写|^第.{1,12}[段课节页]$|练习册|口算|预习|^\d.{0,3}写一?[篇段]|\d\s?[页题]$|不少于.{1,6}字$/

/** ‹背诵《静夜思》，周一检查› and ‹抄写第六单元生字，每个三遍› name a text, which is still to be had. */
export function isTaskOnly(text: string): boolean {
  const clauses = text.split(
    /[，。；：！,;:!\n]|(?<=\p{Script=Han}|》)[ \u3000]+(?=\p{Script=Han}|\d{1,2}[、．.])/u,
  )
  const written = clauses.map((clause) => clause.trim()).filter(Boolean)
  return (
    written.some((clause) => /[背抄]|默写/.test(clause)) &&
    written.every((clause) => clause.length <= 30 && ABOUT_TASK_RE.test(clause))
  )
}
