import { app } from 'electron'
import { releaseFeed } from '../../resources/build-settings.json'

/** The folder of released versions, as the build sets it; development runs may be pointed to another one. */
export const FEED_URL = (!app.isPackaged && process.env.RELEASE_FEED) || releaseFeed

export const LATEST_URL = `${FEED_URL}latest.json`

/** False in builds that nobody releases: names ending in .example belong to nobody. */
export const hasFeed = URL.canParse(FEED_URL) && !new URL(FEED_URL).hostname.endsWith('.example')

/** In the parsers' own words, when a network that wants its guests to log in has sent its own page. */
export const isUnreadable = (message: string): boolean => /JSON|parse|semver/i.test(message)

export const UNREADABLE = '收到的不是更新信息。请先在浏览器里登录这个网络，或换一个网络再试'

export const NO_FEED = '这一版没有设置更新地址，不能自动检查和下载更新'
