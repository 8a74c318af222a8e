/*
 * Photographs the file room and the settings pane for parents while a binding exists, is cut and
 * is made again. openPane and openRoom lead to the two places and wait until they have loaded. The
 * pictures share the state of the pupil's parents, so their order matters: pane-unlinked really
 * cuts the binding, and the pictures after it build on that.
 */
import type { Page } from 'playwright-core'
import type { Picture } from '.'
import type { Pupil } from '../app/pupil'

const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).first()

/**
 * The wait for pl-qr makes sure the pane has its content before a picture presses anything in it.
 */
const openPane = async (page: Page) => {
  await act(page, 'open-settings').click()
  await act(page, 'nav-set-parent').click()
  await act(page, 'pl-qr').waitFor()
}
const openRoom = async (page: Page) => {
  await act(page, 'nav-files').click()
  await act(page, 'fs-sec-inbox').waitFor()
}
/**
 * The name is matched as a part of the row's text, so the ending and the other columns need not be
 * given.
 */
const fileNamed = (page: Page, name: string) => page.locator('[data-act="fs-row"]').filter({ hasText: name })

const bind = async (page: Page, { parents }: Pupil) => {
  parents.type(parents.code, '妈妈')
  await act(page, 'pl-parent-row').waitFor()
}

/** One story: the pictures follow each other. */
export default [
  { name: 'files', open: openRoom },
  {
    name: 'pdf',
    open: async (page) => {
      await openRoom(page)
      await fileNamed(page, '密度课后练习').locator('[data-act="fs-preview"]').click()
      await page.locator('[data-act="fs-lightbox"] img').waitFor()
    },
  },
  {
    name: 'photo',
    open: async (page) => {
      await openRoom(page)
      await act(page, 'fs-thumb').click()
      await page.locator('[data-act="fs-lightbox"] img').waitFor()
    },
  },
  {
    name: 'files-day',
    open: async (page) => {
      await openRoom(page)
      await act(page, 'fs-date').fill('2026-01-01')
      await act(page, 'fs-query-go').click()
      // An empty date takes the filter away again. Filling the field is not enough, so the query
      // button is pressed after each change.
      await act(page, 'fs-date').fill('')
      await act(page, 'fs-query-go').click()
    },
  },
  { name: 'pane-bound', open: openPane },
  {
    name: 'pane-ask',
    open: async (page) => {
      await openPane(page)
      await act(page, 'pl-unlink').click()
    },
  },
  {
    name: 'pane-offline',
    open: async (page, { parents }) => {
      await openPane(page)
      // The trouble is set once the pane is open, so that it hits the unbinding and not the
      // loading of the pane.
      parents.trouble['/clientunbind'] = 'cut'
      await act(page, 'pl-unlink').click()
      await act(page, 'confirm-ok').click()
      await act(page, 'pl-msg').waitFor()
      parents.trouble = {}
    },
  },
  {
    name: 'pane-unlinked',
    open: async (page) => {
      await openPane(page)
      await act(page, 'pl-unlink').click()
      await act(page, 'confirm-ok').click()
      await act(page, 'pl-gen').waitFor()
    },
  },
  { name: 'files-unlinked', open: openRoom },
  {
    name: 'pane-code',
    open: async (page) => {
      await openPane(page)
      await act(page, 'pl-gen').click()
      await act(page, 'pl-pair').waitFor()
    },
  },
  {
    name: 'pane-code-bound',
    open: async (page, pupil) => {
      await openPane(page)
      // The picture before went through pl-gen; with the pane in its present state a further
      // parent is added by pl-add.
      await act(page, 'pl-add').click()
      await act(page, 'pl-pair').waitFor()
      await bind(page, pupil)
    },
  },
] satisfies Picture[]
