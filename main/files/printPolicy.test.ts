import { expect, test } from 'vitest'
import { withPrintHead } from './printPolicy'

const P =
  `<meta http-equiv="Content-Security-Policy" content="default-src 'none'; ` +
  `style-src 'unsafe-inline'; img-src data:; font-src data:"><title>a&lt;b</title>`

test.each([
  ['<html><HEAD lang="zh"><title>教案</title>', `<html><HEAD lang="zh">${P}<title>教案</title>`],
  ['<head data-a="x>y"><b>', `<head data-a="x>y">${P}<b>`],
  ['<html lang="zh"><header>页眉</header>', `<html lang="zh"><head>${P}</head><header>页眉</header>`],
  [
    '<header>页眉</header>',
    `<!doctype html><html><head><meta charset="utf-8">${P}</head><body><header>页眉</header></body></html>`,
  ],
  // A dollar sign in the text is no reference.
  [
    '价格 $& 元',
    `<!doctype html><html><head><meta charset="utf-8">${P}</head><body>价格 $& 元</body></html>`,
  ],
])('the policy goes into %s', (html, expected) => {
  expect(withPrintHead(html, 'a<b')).toBe(expected)
})
