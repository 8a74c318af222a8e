/** Whether a text is one of ours: systems and networks explain themselves in English, which no family should have to read. */
export const isChinese = (text: string): boolean => /\p{Script=Han}/u.test(text)

/** What a device says of its failure; the browser's own words would only puzzle a family. */
export const deviceReason = (message: string): string =>
  isChinese(message) ? message : '设备没有反应，请拔下来重新接好再试'
