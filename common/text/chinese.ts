/** Whether a text is one of ours: systems and networks explain themselves in English, which no family should have to read. */
export const isChinese = (text: string): boolean => /\p{Script=Han}/u.test(text)
