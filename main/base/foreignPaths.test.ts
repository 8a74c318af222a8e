/*
 * Holds a table of paths against two data folders, one on a local drive and one on a network
 * share. Paths with a drive letter pass for both, while one on a share passes only below the data
 * folder that lies there, whatever its case or slashes. `win32` is handed in so that Windows rules
 * apply on any system.
 */
import { win32 } from 'node:path'
import { expect, test } from 'vitest'
import { isOursToReach } from './foreignPaths'

const atHome = 'C:\\Users\\lin\\AppData\\Roaming\\Pelomi'
const atSchool = '\\\\school\\home$\\lin\\Pelomi'

// Comparing beginnings as text would not do: the row with `..\..\wang` resolves to
// `\\school\home$\wang\a.jpg`, outside the data folder, and the one ending in `2` names a
// neighbouring folder.
test.each<[file: string, home: boolean, school: boolean]>([
  ['D:\\照片\\卷子.jpg', true, true],
  ['d:/照片/卷子.jpg', true, true],
  ['C:\\', true, true],
  ['\\照片\\卷子.jpg', true, true],
  ['/home/lin/a.jpg', true, true],
  ['\\\\school\\home$\\lin\\Pelomi\\users\\u1\\images\\a.jpg', false, true],
  ['//SCHOOL/home$/lin/Pelomi/a.jpg', false, true],
  ['\\\\school\\home$\\lin\\Pelomi\\..\\..\\wang\\a.jpg', false, false],
  ['\\\\school\\home$\\lin\\Pelomi2\\a.jpg', false, false],
  ['\\\\host\\share\\a.jpg', false, false],
  ['//host/share/a.jpg', false, false],
  ['\\/host\\share/a.jpg', false, false],
  ['/\\host/share/a.jpg', false, false],
  ['\\\\host@SSL\\share\\a.jpg', false, false],
  ['\\\\?\\UNC\\host\\share\\a.jpg', false, false],
  ['//?/unc/host/share/a.jpg', false, false],
  ['\\??\\UNC\\host\\share\\a.jpg', false, false],
  ['\\\\.\\UNC\\host\\share\\a.jpg', false, false],
  ['\\\\.\\pipe\\a', false, false],
  ['\\\\?\\GLOBALROOT\\Device\\Mup\\host\\share\\a.jpg', false, false],
  ['file://host/share/a.jpg', false, false],
  ['file:\\\\host\\share\\a.jpg', false, false],
  ['file:////host/share/a.jpg', false, false],
  [' \\\\host\\share\\a.jpg', false, false],
  ['a.jpg', false, false],
  ['', false, false],
])('%s: %s with the data on this computer, %s with it on the one of the school', (file, home, school) => {
  expect(isOursToReach(file, atHome, win32)).toBe(home)
  expect(isOursToReach(file, atSchool, win32)).toBe(school)
})
