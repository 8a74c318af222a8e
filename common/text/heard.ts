/** Goes along with spoken answers that a model judges, also under prompts that a family has stored. */
export const HEARD =
  '学生的话多半是语音识别出来的文字：写成读音相同的字、英文词、字母或数字，没有标点，带着口头语，都不算错；要他拼写时才看字母。'
