/*
 * Tries names as a phone may send them, for the name they are kept under and for whether they
 * count as programs.
 */
import { expect, test } from 'vitest'
import { isProgram, storedName } from './fileNames'

// The limit of 75 includes the extension: 71 characters and ".pdf". With 70 characters before it,
// the emoji is cut in half and its rest becomes "_". An overlong extension counts as part of the
// stem.
test.each([
  ['第3课：练习（一）.pdf', '第3课：练习（一）.pdf'],
  ['第3课:练习?.jpg', '第3课_练习_.jpg'],
  ['a<b>"c"|d*\u0007.doc', 'a_b__c__d__.doc'],
  ['../../.. /x/作业.jpg. .', '作业.jpg'],
  ['C:\\temp\\作业.PDF', '作业.PDF'],
  ['..', '文件'],
  ['', '文件'],
  [`${'长'.repeat(300)}.pdf`, `${'长'.repeat(71)}.pdf`],
  [`${'长'.repeat(70)}😀.pdf`, `${'长'.repeat(70)}_.pdf`],
  [`第1课.${'没有扩展名'.repeat(40)}`, `第1课.${'没有扩展名'.repeat(40)}`.slice(0, 75)],
])('a file sent as %s is kept as %s', (sent, kept) => {
  expect(storedName(sent)).toBe(kept)
})

test.each([
  ['12-作业.EXE', true],
  ['12-作业.pdf.lnk', true],
  ['12-作业.bat . ', true],
  ['12-作业.iso', true],
  ['12-作业.docx', false],
  ['12-exe', false],
])('%s is a program: %s', (name, program) => expect(isProgram(name)).toBe(program))
