/** What stands in an assignment's content where the text of a photo is missing. It is known again by these very words. */
export const PAGE_UNREAD = '（这一页没能识别出来。可以点「内容识别」再读一次，或者对着照片自己写进来。）'
export const PAGE_CUT = '（这一页字太多，后面没有识别完。可以点「内容识别」再读一次，或者对着照片补上。）'

/** Why a photo was left out: its file is gone or damaged. `page` counts from 1. */
export const photoBroken = (page: number): string => `第 ${page} 张照片打不开，删掉或换一张`

/** The same where the text of the photo would stand. */
export const pageBroken = (page: number): string => `（${photoBroken(page)}。）`

/** What a new reading ends with that left pages as they were. */
export const pagesStale = (pages: readonly number[]): string =>
  `第 ${[...pages].sort((a, b) => a - b).join('、')} 页这次没能识别出来，还是原来的文字。请看看照片清不清楚，再试一次`

/** The content as it stands on the paper. */
export const withoutPageNotes = (content: string): string =>
  content
    .replaceAll(PAGE_UNREAD, '')
    .replaceAll(PAGE_CUT, '')
    .replace(/（第 \d+ 张照片打不开，删掉或换一张。）/g, '')
