/*
 * Mounts the dictionary pane on a fake bridge and an open draft, works it through its data-act
 * elements, and compares the shown rows with what lands in the draft. Each test starts from three
 * subjects, the types that the pane shows when none are stored, and one piece of homework. The
 * draft is opened before the pane renders and closed after it is unmounted, because unmounting can
 * still write to it.
 */
import { act, cleanup, fireEvent, render, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { AssignmentHead } from '../../../common/records/assignment'
import type { AppSettings } from '../../../common/records/settings'
import { applySettings, currentSettings } from '../../window/settings'
import { fakeBridge } from '../../bridge'
import { resolveTypeFeature, setTypeFeatures } from '../../assignment/features'
import { currentDraft, editDraft, openDraft } from '../draft'
import { DictionaryPane } from './DictionaryPane'

let close: () => void
beforeEach(() => {
  localStorage.clear()
  // No listed type has the id copy_2, only this homework. With copy in the list as well, the next
  // free id for copying is copy_3, which the tests below count on.
  const listAssignmentHeads = async () => [{ type: 'copy_2' } as AssignmentHead]
  fakeBridge({
    listAssignmentHeads,
    saveSettings: async (patch) => ({ ...currentSettings(), ...patch }) as AppSettings,
  })
  applySettings({ subjects: ['数学', '语文', '英语'] } as AppSettings)
  close = openDraft()
  render(<DictionaryPane />)
})
afterEach(() => {
  cleanup()
  close()
  fakeBridge(null)
})

/**
 * Queried anew at each call, as rows come, go and change places between two looks.
 */
const fields = (kind: string) => [
  ...document.querySelectorAll<HTMLInputElement>(`[data-act="set-dict-${kind}-input"]`),
]
const names = (kind: string) => fields(kind).map(({ value }) => value)

it('lets a name be emptied and typed anew in its place, with blanks', () => {
  const field = fields('subject')[1]!
  field.focus()
  // Passes through an empty name, a double of the first subject and a trailing blank. The row must
  // survive all three in its place, so the list may not be tidied while somebody types.
  for (const value of ['', '数学', 'Art ', 'Art History']) fireEvent.change(field, { target: { value } })
  expect(names('subject')).toEqual(['数学', 'Art History', '英语'])
  expect(currentDraft().subjects).toEqual(['数学', 'Art History', '英语'])

  // A type whose name is emptied keeps its row, unlike a subject: once the list is left, its id
  // paper stands in for the name.
  const label = fields('type')[0]!
  label.focus()
  fireEvent.change(label, { target: { value: '' } })
  expect(names('type')[0]).toBe('')
  act(() => label.blur())
  expect(names('type')[0]).toBe('paper')
})

it('drops an emptied name once its list is left', () => {
  const field = fields('subject')[1]!
  field.focus()
  fireEvent.change(field, { target: { value: '' } })
  // Nothing else takes the focus, so relatedTarget is null, the list does not contain it, and the
  // typing state ends. Only then is the empty row cleaned away.
  act(() => field.blur())
  expect(names('subject')).toEqual(['数学', '英语'])
})

it('a double click removes one subject, and moves one by one place', () => {
  const twice = (name: string, at: number) => {
    // The button is looked up again for the second click, so that click hits whichever row has
    // moved to the place. If detail 2 counted too, the second "down" would put 语文 back below 数学,
    // and the second "del" would take 数学 as well.
    for (const detail of [1, 2])
      fireEvent.click(document.querySelectorAll(`[data-act="set-dict-subject-${name}"]`)[at]!, { detail })
  }
  twice('down', 0)
  expect(names('subject')).toEqual(['语文', '数学', '英语'])
  twice('del', 0)
  expect(names('subject')).toEqual(['数学', '英语'])
})

it('moves the same subject on when its key is pressed again, and leaves it at the end', () => {
  // Each press goes to whatever has the focus, so the test also proves that the focus travels with
  // the subject: 数学 goes from place 0 to 1, then to 2, and the third press finds it at the end.
  document.querySelector<HTMLElement>('[data-act="set-dict-subject-down"]')!.focus()
  // Keys press with no count.
  for (let press = 0; press < 3; press++) fireEvent.click(document.activeElement!, { detail: 0 })
  expect(names('subject')).toEqual(['语文', '英语', '数学'])
})

it('keeps a subject that was typed, but not added, when the settings are closed', () => {
  const field = document.querySelector('[data-act="set-dict-subject-new"]')!
  fireEvent.change(field, { target: { value: ' 书法 ' } })
  // Unmounting stands for closing the settings. The draft is still open here, and the name arrives
  // there trimmed although nobody pressed the add button.
  cleanup()
  expect(currentDraft().subjects).toEqual(['数学', '语文', '英语', '书法'])
})

const $ = (name: string) => document.querySelector<HTMLInputElement>(`[data-act="set-dict-type-${name}"]`)!
async function addCopying(label: string) {
  // Has to be chosen for every new type, since the pane goes back to "other" after each one.
  fireEvent.change($('code'), { target: { value: 'copy' } })
  fireEvent.change($('new'), { target: { value: label } })
  // The pane hands over no onAdd until the homework heads have been read, because an id given out
  // earlier could belong to existing homework.
  await waitFor(() => expect($('add').matches(':enabled')).toBe(true))
  fireEvent.click($('add'))
  return currentDraft().assignTypes!.at(-1)
}

it('gives a new type no id that homework of a removed type still has', async () => {
  expect(await addCopying('默写')).toEqual({ id: 'copy_3', label: '默写', code: 'copy' })
})

it('gives a new type no choices of one that was removed, and its id only for the sake of its check', async () => {
  // Gives copy tabs that differ from the default, so that it shows whether a later type took them
  // over.
  const typeFeatures = setTypeFeatures(undefined, 'copy', { tabs: ['content', 'submit'] })
  act(() => editDraft({ typeFeatures }))
  const remove = (id: string) =>
    fireEvent.click(document.querySelector(`[data-id="${id}"] [data-act$="-del"]`)!)
  const tabsOf = (id: string) => resolveTypeFeature(currentDraft().typeFeatures, id).tabs
  // copy is still in the list, so copy_3 follows its choices without any of its own.
  expect((await addCopying('默写'))?.id).toBe('copy_3')
  expect(tabsOf('copy_3')).toEqual(['content', 'submit'])
  remove('copy_3')
  remove('copy')
  // With copy gone, the next copying type inherits that very id, and the choices stored under it
  // are reset to the default.
  expect((await addCopying('听写'))?.id).toBe('copy')
  // copy is in use again, copy_2 has homework, and copy_3 still has choices stored under it:
  // copy_4 is the first free one.
  expect((await addCopying('描红'))?.id).toBe('copy_4')
  expect(tabsOf('copy')).toEqual(resolveTypeFeature(undefined, 'copy').tabs)
  // Its homework goes on as before.
  expect(tabsOf('copy_3')).toEqual(['content', 'submit'])
})

it('gives a type that was removed by a slip its own id back, whatever way to handle it is chosen', async () => {
  const remove = (id: string) =>
    fireEvent.click(document.querySelector(`[data-id="${id}"] [data-act$="-del"]`)!)
  const addAs = async (label: string, code: string) => {
    fireEvent.change($('code'), { target: { value: code } })
    fireEvent.change($('new'), { target: { value: label } })
    await waitFor(() => expect($('add').matches(':enabled')).toBe(true))
    fireEvent.click($('add'))
    return currentDraft().assignTypes!.at(-1)?.id
  }
  remove('paper')
  expect(await addAs('试卷/练习', 'paper')).toBe('paper')
  remove('paper')
  // "other" says nothing about the handling, so the name alone brings the old id back.
  expect(await addAs('试卷/练习', 'other')).toBe('paper')
  const own = (await addCopying('默写'))!.id
  remove(own)
  expect(await addAs('默写', 'copy')).toBe(own)
  remove(own)
  // essay contradicts the code of the noted id, so this counts as another type. The plain id essay
  // is taken, hence the number.
  expect(await addAs('默写', 'essay')).toBe('essay_2')
})
