import type { Page } from 'playwright-core'
import type { Picture } from '.'
import { openTab } from './board'

const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).first()

export default [
  {
    name: 'causes',
    open: async (page, pupil) => {
      await openTab(page, pupil, 'math', 'weak')
      await act(page, 'weak-graph-open').click()
      await act(page, 'wg-svg').waitFor()
    },
  },
] satisfies Picture[]
