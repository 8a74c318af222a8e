/*
 * Gathers the facts of a wrong item and the text of the page in view into one text, and leaves it
 * to `fitMaterial` to fit that with what is asked.
 */
import type { WrongItem } from '../../../common/records/study'
import { fitMaterial, type PageMaterial } from '../../ask/material'
import { LEARN_MODES, type MasterPage } from './prompts'

/** What a question about one of the pages is answered from; nothing while the page is empty. */
export function masterMaterial(
  { question, subject, studentAnswer, right, reason }: WrongItem,
  stem: string,
  page: MasterPage,
  text: string,
  asked?: string,
): PageMaterial | undefined {
  if (!text.trim()) return undefined
  const label = LEARN_MODES.find(({ value }) => value === page)!.label
  // Number and subject have a substitute when empty; the other facts become falsy and are filtered
  // out below.
  const facts = [
    `题号：${question || '未标号'}`,
    `学科：${subject || '未分类'}`,
    stem && `题干：${stem}`,
    studentAnswer && `学生当时的答案：${studentAnswer}`,
    right && `批改给出的正确答案：${right}`,
    reason && `判定的错因：${reason}`,
    `【当前这一页的讲解：${label}】`,
    text,
  ]
  return fitMaterial({ key: 'lesson', label, icon: '' }, facts.filter(Boolean).join('\n'), asked)
}
