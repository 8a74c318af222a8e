/** What stands in an assignment's content where the text of a photo is missing. */
export const PAGE_UNREAD = '（这一页没能识别出来。可以点「内容识别」再读一次，或者对着照片自己写进来。）'
export const PAGE_CUT = '（这一页字太多，后面没有识别完。可以点「内容识别」再读一次，或者对着照片补上。）'

/** The content as it stands on the paper. */
export const withoutPageNotes = (content: string): string =>
  content.replaceAll(PAGE_UNREAD, '').replaceAll(PAGE_CUT, '')
