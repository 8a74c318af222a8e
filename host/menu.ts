// `Menu` and `Tray`. Menus are drawn over the page; the tray exists for tests only, as no desktop shows it.
import { EventEmitter } from 'node:events'
import type { MenuEntry } from './page/menu'
import { record } from './records'
import { BrowserWindow } from './windows/window'

type Role = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'delete' | 'selectAll'
type Click = (item: MenuItem, window: BrowserWindow | undefined, event: object) => void
type ItemOptions = {
  label?: string
  type?: string
  role?: string
  id?: string
  enabled?: boolean
  visible?: boolean
  checked?: boolean
  click?: Click
  submenu?: ItemOptions[] | Menu
}

/**
 * Each name is also the method that `click` calls on the window's `webContents`, so a new entry
 * needs a method of the same name there.
 */
const ROLES: Role[] = ['undo', 'redo', 'cut', 'copy', 'paste', 'delete', 'selectAll']
const isEditRole = (role?: string): role is Role => ROLES.includes(role as Role)

export class MenuItem {
  label: string
  type: string
  role: string | undefined
  id: string | undefined
  enabled: boolean
  visible: boolean
  checked: boolean
  submenu: Menu | undefined
  readonly #click: Click | undefined

  /**
   * The label falls back to the role, and the type to whether there is a submenu: `{ role: 'copy'
   * }` becomes a normal item labelled copy. A ready `Menu` is used as it is, while a template is
   * built into a new one.
   */
  constructor(options: ItemOptions) {
    const { submenu } = options
    this.label = options.label ?? options.role ?? ''
    this.type = options.type ?? (submenu ? 'submenu' : 'normal')
    this.role = options.role
    this.id = options.id
    this.enabled = options.enabled ?? true
    this.visible = options.visible ?? true
    this.checked = options.checked ?? false
    this.submenu = submenu instanceof Menu ? submenu : submenu && Menu.buildFromTemplate(submenu)
    this.#click = options.click
  }

  /** What a user's click does; nothing on a greyed item. */
  click = (window: BrowserWindow | null = BrowserWindow.getFocusedWindow()): void => {
    if (!this.enabled) return
    // Flipped before the handler runs, which therefore reads the new state.
    if (this.type === 'checkbox') this.checked = !this.checked
    // Without a window the edit is skipped, but the item's own handler still runs.
    if (isEditRole(this.role)) window?.webContents[this.role]()
    this.#click?.(this, window ?? undefined, {})
  }
}

type PopupOptions = { window?: BrowserWindow; x?: number; y?: number; callback?: () => void }

/**
 * The menu that popped up last. It stays here after a choice, so `clickMenu` can click it again.
 */
let opened: { menu: Menu; window: BrowserWindow } | undefined

export class Menu extends EventEmitter {
  readonly items: MenuItem[] = []

  static buildFromTemplate(template: (ItemOptions | MenuItem)[]): Menu {
    const menu = new Menu()
    for (const item of template) menu.append(item instanceof MenuItem ? item : new MenuItem(item))
    return menu
  }
  /** Windows have no menu bar here. */
  static setApplicationMenu(menu: Menu | null): void {
    record('application-menu', menu?.describe() ?? null)
  }

  append(item: MenuItem): void {
    this.items.push(item)
  }
  getMenuItemById = (id: string): MenuItem | null => this.items.find((item) => item.id === id) ?? null

  /**
   * An entry's `id` is its index in `items`, not the item's own `id`. Hidden items are left out
   * without renumbering: with the second of three hidden, the ids are 0 and 2, and `popup` still
   * finds the right item by them.
   */
  describe(): MenuEntry[] {
    return this.items.flatMap((item, id) =>
      item.visible
        ? [
            {
              id,
              label: item.label,
              enabled: item.enabled,
              checked: item.checked,
              separator: item.type === 'separator',
            },
          ]
        : [],
    )
  }

  popup({ window = BrowserWindow.getFocusedWindow() ?? undefined, x, y }: PopupOptions = {}): void {
    if (!window || window.isDestroyed()) return
    const at = window.webContents.pointer
    const entries = this.describe()
    record('menu', entries)
    opened = { menu: this, window }
    window.webContents.tell({ kind: 'menu' }, { x: x ?? at.x, y: y ?? at.y, entries })
    // A menu that closed without a choice leaves its listener waiting. If it stayed, the next
    // choice would also click the item at the same index in the older menu.
    window.webContents.removeAllListeners('host-menu')
    window.webContents.once('host-menu', (id: number) => this.items[id]?.click(window))
  }
}

/**
 * Looks at the top level only, hidden items included, and takes the first of equal labels. It
 * throws when there is no menu as well, so a test gets an error instead of a click that does
 * nothing.
 */
const find = (menu: Menu | undefined, label: string): MenuItem => {
  const item = menu?.items.find((candidate) => candidate.label === label)
  if (!item) throw new Error(`There is no menu item ${label}`)
  return item
}

/** Clicks an item of the menu that was opened last. */
export function clickMenu(label: string): void {
  find(opened?.menu, label).click(opened?.window)
}

/**
 * The tray created last, which is the one that a test's commands reach through `currentTray`.
 */
let tray: Tray | undefined

export class Tray extends EventEmitter {
  #menu: Menu | undefined
  #toolTip = ''

  constructor(_image: unknown) {
    super()
    // eslint-disable-next-line @typescript-eslint/no-this-alias
    tray = this
    record('tray', null)
  }

  setToolTip(toolTip: string): void {
    this.#toolTip = toolTip
  }
  setContextMenu(menu: Menu | null): void {
    this.#menu = menu ?? undefined
  }
  setImage(_image: unknown): void {}
  destroy(): void {
    // A newer tray may have taken this place already, and destroying the older one must not remove
    // it.
    if (tray === this) tray = undefined
  }

  describe = () => ({ toolTip: this.#toolTip, menu: this.#menu?.describe() ?? [] })
  /**
   * Passes no window, so `click` falls back to the focused one.
   */
  clickItem = (label: string): void => find(this.#menu, label).click()
}

export const currentTray = (): Tray | undefined => tray
