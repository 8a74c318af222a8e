/*
 * Pins down which formulas formulaText writes as plain text in a line and which it gives back
 * between dollar signs. Each row is the TeX source and the text expected for it.
 */
import { expect, it } from 'vitest'
import { formulaText } from './formulaText'

// A row with undefined takes the default of the second parameter, so it expects its source
// unchanged between dollar signs: 10^23 must come back as $10^23$.
it.each([
  ['2\\frac{1}{2}', '2又1/2'],
  ['3\\frac{1}{3}-1\\frac{2}{3}', '3又1/3-1又2/3'],
  ['2 \\dfrac12 \\times 3', '2又1/2 × 3'],
  ['\\frac{1}{2}+\\frac{a}{b}=1', '1/2+a/b=1'],
  ['\\frac{1}{2}=\\frac{____}{6}', '1/2=____/6'],
  ['(\\frac{1}{2}+1)', '(1/2+1)'],
  ['\\frac{1}{2}\\ \\text{m}', '1/2 m'],
  ['2\\sqrt{3}+\\sqrt9', '2√3+√9'],
  ['x^2+3x^{3}=\\pi', 'x²+3x³=π'],
  ['\\ce{2H2 + O2 = 2H2O}', '2H2 + O2 = 2H2O'],
  ['10^23', undefined],
  ['25%+30\\%=55%', '25%+30%=55%'],
  ['3~5', '3~5'],
  ['24 \\mathrm{~cm}^{3}', '24 cm³'],
  ['3\\sim5', '3~5'],
  ['a\\#b', 'a#b'],
  ['x+\\underline{\\qquad}=9', 'x+____=9'],
  ['\\angle A=90^\\circ', undefined],
  // Written in a line each of these would be another one.
  ['\\sqrt{2}3', undefined],
  ['\\frac{a}{\\frac{b}{c}}', undefined],
  ['2\\frac{5}{3}', undefined],
  ['2.5\\frac{1}{2}', undefined],
  ['x\\frac{1}{2}', undefined],
  ['\\frac{1}{2}x', undefined],
  ['\\frac{1}{2}(a+b)', undefined],
  ['\\frac{1}{2}^2', undefined],
  ['1/2\\frac{1}{2}', undefined],
  ['a_1+b', undefined],
])('%s is written %s', (tex, text = `$${tex}$`) => expect(formulaText(tex)).toBe(text))
