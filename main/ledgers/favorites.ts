import type { FavoriteItem } from '../../common/records/study'
import { reportDamaged } from '../base/damaged'
import { inDataRoot } from '../base/dataRoot'
import { readListFile } from '../base/entryFiles'
import { replaceJsonLater } from '../base/files'
import { randomChars } from '../base/ids'
import { toShape, type MembersOf } from '../base/shape'

const file = () => inDataRoot('favorites.json')

const SHAPE = {
  id: 'text',
  name: 'text',
  code: 'text',
  createdAt: 'number',
} as const satisfies MembersOf<FavoriteItem>

const itemsOf = (list: unknown[]) => toShape(list, [SHAPE]) as FavoriteItem[]

function stored() {
  const read = readListFile(file())
  if (read.state === 'damaged') reportDamaged(file())
  return read
}

/** Mind maps that the pupil kept, newest first. */
export function listFavorites(): FavoriteItem[] {
  return itemsOf(stored().list).sort((a, b) => (b.createdAt ?? 0) - (a.createdAt ?? 0))
}

/** Reads, changes and writes in one step; a `change` that answers nothing leaves the file alone. */
async function update(change: (items: FavoriteItem[]) => FavoriteItem[] | null): Promise<void> {
  const read = stored()
  const next = change(itemsOf(read.list))
  if (next) await replaceJsonLater(file(), next, read)
}

/** Null for an outline without content. */
export async function addFavorite(code: string, name?: string): Promise<FavoriteItem | null> {
  const outline = String(code ?? '').trim()
  if (!outline) return null
  const createdAt = Date.now()
  const item = {
    id: `fav-${createdAt}-${randomChars(6)}`,
    name: String(name ?? '').trim() || rootTopicOf(outline) || '未命名导图',
    code: outline,
    createdAt,
  }
  await update((items) => [...items, item])
  return item
}

/** The favourite with its new name, with the old one when the new one is blank, or null for an unknown id. */
export async function renameFavorite(id: string, name: string): Promise<FavoriteItem | null> {
  const wanted = String(name ?? '').trim()
  let found: FavoriteItem | null = null
  await update((items) => {
    found = items.find((item) => item.id === id) ?? null
    if (!found || !wanted) return null
    found.name = wanted
    return items
  })
  return found
}

export async function removeFavorite(id: string): Promise<boolean> {
  let removed = false
  await update((items) => {
    const rest = items.filter((item) => item.id !== id)
    removed = rest.length < items.length
    return removed ? rest : null
  })
  return removed
}

/** The first level-one heading of an outline, else its first heading; empty when it has none. */
export function rootTopicOf(code: string): string {
  const headings = String(code ?? '')
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => /^#{1,6}\s+\S/.test(line))
  const root = headings.find((line) => /^#\s/.test(line)) ?? headings[0] ?? ''
  return root.replace(/^#+\s+/, '')
}
