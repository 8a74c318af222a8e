const lines = [
  ['期末复习卷（三）', '1. 计算 (−2)³ ÷ 4 = −2', '2. 解方程 x² − 5x + 6 = 0', '   x = 2'],
  ['第 2 页', '3. 在 △ABC 中，AB = AC，∠A = 40°', '   ∠B = 70°', '4. 求阴影部分的面积'],
  ['草稿', '(x − 2)(x − 3) = 0', 'x − 2 = 0 → x = 2', 'x − 3 = 0 → ?'],
]

const draw = (rows: readonly string[], width: number, height: number) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="#fbf7ec"/>${rows
      .map(
        (row, at) =>
          `<text x="60" y="${120 + at * 90}" font-size="38" font-family="sans-serif" fill="#28405a">${row}</text>`,
      )
      .join('')}</svg>`,
  )}`

/** Photos of homework pages, upright and lying. */
export const photos = lines.map((rows, at) => ({
  src: draw(rows, at === 1 ? 1200 : 900, at === 1 ? 800 : 1200),
  alt: `作答第 ${at + 1} 张`,
}))
