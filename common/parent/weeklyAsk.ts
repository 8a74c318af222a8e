/** What the parents' weekly brief answers; the learning report offers the same question. */
export const WEEKLY_ASK_LINE =
  '孩子这周（最近 7 天）学得怎么样？跟前几天比节奏如何，有什么值得肯定的、有什么要提醒的。'
