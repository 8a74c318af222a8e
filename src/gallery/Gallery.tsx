/*
 * Shows one page of sample controls at a time, chosen by the hash in the address. A link changes
 * the hash, the browser fires hashchange, and the store hook renders again with the new name, so
 * no state is kept here and the back button works.
 */
import { useSyncExternalStore, type ComponentType } from 'react'
import { Buttons } from './Buttons'
import { Choosing } from './Choosing'
import { Fields } from './Fields'
import { Home } from './Home'
import { Layouts } from './Layouts'
import { Lists } from './Lists'
import { Pictures } from './Pictures'
import { Maps } from './Maps'
import { Replies } from './Replies'
import { Pages } from './Pages'
import { States } from './States'
import { Windows } from './Windows'
import styles from './Gallery.module.css'

/**
 * The key is both the hash and the link's target, and the order here is the order of the links.
 */
const pages: Record<string, [string, ComponentType]> = {
  buttons: ['按钮与菜单', Buttons],
  fields: ['填写', Fields],
  choosing: ['选择与日期', Choosing],
  lists: ['卡片与列表', Lists],
  layouts: ['表格与分栏', Layouts],
  pictures: ['图片与浮窗', Pictures],
  states: ['状态与等待', States],
  windows: ['窗口与确认', Windows],
  replies: ['回复与公式', Replies],
  pages: ['生成的网页', Pages],
  maps: ['导图与练习', Maps],
  home: ['合在一起', Home],
}

/**
 * Stays outside the component to keep one identity; a new function on each render would make React
 * subscribe again each time.
 */
const onHash = (changed: () => void) => {
  window.addEventListener('hashchange', changed)
  return () => window.removeEventListener('hashchange', changed)
}

/** Every shared control in every state, with the texts and lengths that screens will bring. */
export function Gallery() {
  // '#fields' gives 'fields'; without a hash the first page is taken.
  const hash = useSyncExternalStore(onHash, () => location.hash.slice(1)) || 'buttons'
  const Page = pages[hash]?.[1] ?? Buttons
  // Home fills the window without the links. The return has to stay below the hook, which must run
  // on every render.
  if (hash === 'home') return <Home />
  return (
    <div className={styles.gallery}>
      <nav className={styles.nav} aria-label="控件">
        {Object.entries(pages).map(([key, [name]]) => (
          <a key={key} href={`#${key}`} aria-current={key === hash ? 'page' : undefined}>
            {name}
          </a>
        ))}
      </nav>
      <div className={styles.page}>
        <Page />
      </div>
    </div>
  )
}
