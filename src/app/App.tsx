import { useEffect, useState } from 'react'
import { Empty } from '../ui/controls/Empty'
import styles from './App.module.css'

/** The main window. */
export function App() {
  const brand = useNickname() || 'Pelomi'
  return (
    <div className={styles.app}>
      <header className={styles.top}>
        <div data-act="brand" data-nick={brand} title="Pelomi" className={styles.brand}>
          <img src="./logo.svg" alt="" width={30} height={30} draggable={false} />
          <span>{brand}</span>
        </div>
      </header>
      <main className={styles.main}>
        <Empty title="这里还没有内容" text="作业、错题和聊天的页面还在准备，做好一页就会出现在这里。" />
      </main>
    </div>
  )
}

function useNickname(): string {
  const [nickname, setNickname] = useState('')
  useEffect(() => {
    let gone = false
    window.veskoAPI
      ?.getSettings?.()
      .then((settings) => {
        if (!gone) setNickname(settings.nickname?.trim() ?? '')
      })
      // The product's own name stands there already.
      .catch(() => {})
    return () => {
      gone = true
    }
  }, [])
  return nickname
}
