// npm run dev: as `npm run try`, with a page that changes while its code is written.
import { ensurePackages } from './setup/packages.mjs'
import { servePage } from './setup/pageServer.mjs'
import { say } from './setup/root.mjs'
import { tryOut } from './try.mjs'

await ensurePackages()
const url = await servePage()
say(`页面随代码更新：${url}（控件一览：${url}gallery.html）`)
process.exit(await tryOut({ DEV_SERVER_URL: url }))
