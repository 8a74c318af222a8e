/*
 * Draws the head of the main window: the brand, the navigation with its badges, the status
 * displays and the way into the settings. A click on an entry changes the navigation state, from
 * which both the marked entry here and the room shown below are drawn.
 */
import { Settings } from 'lucide-react'
import { ChatStatus } from '../chat/ChatStatus'
import { CoachTag } from '../companion/CoachTag'
import { StarButton } from '../reward/StarButton'
import { Button } from '../ui/controls/Button'
import { Counter } from '../ui/controls/Badge'
import styles from './App.module.css'
import { useCounts } from '../window/counts'
import { MAIN_NAV, navBadgeCount, switchModule, useNavigation } from '../window/navigation'
import { openSettingsAt } from '../window/openSettings'
import { useBrand } from '../window/settings'

export function TopBar() {
  const brand = useBrand()
  return (
    <header className={styles.top}>
      <div data-act="brand" data-nick={brand} title="Pelomi" className={styles.brand}>
        <img src="./logo.svg" alt="" width={30} height={30} draggable={false} />
        <span>{brand}</span>
      </div>
      <MainNav />
      <span className={styles.space} />
      <ChatStatus />
      <CoachTag />
      <StarButton />
      <Button look="plain" icon={<Settings />} data-act="open-settings" onClick={() => openSettingsAt()}>
        设置
      </Button>
    </header>
  )
}

/**
 * The nav element matters beyond its looks: a kept room takes the focus back on return only if it
 * rests on nothing, on the body or inside a nav, as it does after a click here.
 */
function MainNav() {
  const module = useNavigation((state) => state.module)
  const counts = useCounts()
  return (
    <nav aria-label="一级菜单" className={styles.nav}>
      {MAIN_NAV.map(({ key, label, title }) => {
        // A count of 0 hands false to the button, so no badge is drawn. The number is also put
        // into data-n beside the visible counter.
        const count = navBadgeCount(key, counts)
        return (
          <Button
            key={key}
            look="plain"
            data-act={`nav-${key}`}
            title={title}
            aria-current={key === module ? 'page' : undefined}
            aria-pressed={key === module}
            end={count > 0 && <Counter n={count} data-act="nav-badge" data-badge={key} data-n={count} />}
            onClick={() => switchModule(key)}
          >
            {label}
          </Button>
        )
      })}
    </nav>
  )
}
