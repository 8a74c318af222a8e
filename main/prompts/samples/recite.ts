/** The core words of two paragraphs: a Chinese sentence, and an English word list. */
export const RECITE_CORES_INPUT = [
  '小鸟在枝头歌唱，蝴蝶在花间飞舞。',
  '1. decide v. 决定 → decision n. 决定 →\n2. invite v. 邀请 → invitation n. 邀请 →',
]
export const RECITE_CORES_REPLY = '{"paragraphs":[{"cores":["小鸟","飞舞"]},{"cores":["decide","invite"]}]}'

export const RECITE_AI_EDIT_REPLY = String.raw`{"text":"静夜思\n[唐] 李白\n床前明月光，\n疑是地上霜。\n举头望明月，\n低头思故乡。","reply":"《静夜思》写好了，你先读一遍。"}`
