import { expect, it } from 'vitest'
import { inPlainSigns } from './inPlainSigns'

// What everybody would type so is tested where formulas are selected.
it.each([
  ['a^5-b^{m+n}+10^{-3}', 'a^5-b^(m+n)+10^-3'],
  ['\\angle A=\\frac{1}{2}\\angle B', '∠A=(1/2)∠B'],
  ['x=\\frac{-b\\pm\\sqrt{b^2-4ac}}{2a}', 'x=(-b±√(b²-4ac))/(2a)'],
  ['S=\\frac{(a+b)h}{2}', 'S=(a+b)h/2'],
  ['\\frac12mv^2', '(1/2)mv²'],
  ['2\\frac{1}{2}x', '(2又1/2)x'],
  ['x_1+a_n+S_{\\triangle ABC}', 'x₁+a_n+S△ABC'],
  ['F_{浮}=\\rho_{液}gV_{排}', 'F浮=ρ液gV排'],
  ['\\mathrm{SO_4^{2-}}', 'SO₄²⁻'],
  ['\\ce{AgNO3 + NaCl = AgCl v + NaNO3}', 'AgNO3 + NaCl = AgCl ↓ + NaNO3'],
  ['\\ce{H+ + OH- = H2O}', 'H⁺ + OH⁻ = H2O'],
  ['x ^ { 2 } \\bigcirc 4', 'x²○4'],
  ['\\ce{CaCO3 ->[\\Delta] CaO + CO2 ^}', 'CaCO3 →[Δ] CaO + CO2 ↑'],
  ['CaCO_3\\overset{高温}{=\\!=}CaO', 'CaCO₃—高温→CaO'],
  ['2KClO_3\\xrightarrow[\\triangle]{MnO_2}2KCl', '2KClO₃—MnO₂△→2KCl'],
  ['\\rho=2.7\\,\\mathrm{g/cm^3}', 'ρ=2.7 g/cm³'],
  ['\\left\\{\\begin{array}{l}x+y=5\\\\x-y=1\\end{array}\\right.', 'x+y=5，x-y=1'],
  ['0.1\\dot{6}\\not=0.16', '0.16\u0307≠0.16'],
  ['\\sqrt[3]{8}', '³√8'],
  ['{a \\over b}', ''],
  ['\\frac{1}', ''],
  ['x}', ''],
])('%s is told as %s', (tex, told) => {
  const { text, isCommon } = inPlainSigns(tex)
  expect(text.replaceAll(' ', '').replaceAll('\u00a0', ' ')).toBe(told)
  expect(isCommon).toBe(false)
})
