/** Mends the drawing that the map widget writes, and turns it into a picture. */

/** Distance between the lines of one node's text, in font sizes. */
const SVG_LINE_PITCH = 1.3125
const TEXT_TAG = /<text\b[^>]*>/g
const Y = /(\s)y="(-?[\d.]+)"/

/** The widget draws the lines of a text too close together: sets them apart by the pitch of the screen. */
function spaceSvgTextLines(group: string): string {
  const first = group.match(TEXT_TAG)
  if (!first || first.length < 2) return group
  const size = Number(/\sfont-size="([\d.]+)px/.exec(first[0])?.[1])
  const top = Number(Y.exec(first[0])?.[2])
  if (!Number.isFinite(size) || !Number.isFinite(top)) return group
  let line = 0
  return group.replace(TEXT_TAG, (tag) => {
    const y = Number((top + line * size * SVG_LINE_PITCH).toFixed(2))
    return line++ ? tag.replace(Y, `$1y="${y}"`) : tag
  })
}

/** Spaces the lines of every outermost group by itself. */
export function spaceSvgGroups(svg: string): string {
  const out: string[] = []
  let done = 0
  let start = 0
  let depth = 0
  for (const { 0: tag, index } of svg.matchAll(/<g(?=[\s>])|<\/g>/g)) {
    if (tag !== '</g>') {
      if (!depth++) start = index
    } else if (depth && !--depth) {
      const end = index + tag.length
      out.push(svg.slice(done, start), spaceSvgTextLines(svg.slice(start, end)))
      done = end
    }
  }
  if (depth) {
    out.push(svg.slice(done, start), spaceSvgTextLines(svg.slice(start)))
    done = svg.length
  }
  return out.join('') + svg.slice(done)
}

/** Lets the drawing be scaled as a whole, wherever it is put. */
export function addSvgViewBox(svg: string): string {
  if (/<svg\b[^>]*\sviewBox=/.test(svg)) return svg
  const root = /<svg\b[^>]*>/.exec(svg)
  if (!root) return svg
  const side = (name: string) =>
    Math.round(Number(new RegExp(String.raw`\s${name}="([\d.]+)(?:px)?"`).exec(root[0])?.[1]))
  const [width, height] = [side('width'), side('height')]
  if (!(width > 0 && height > 0)) return svg
  const styled = / style="/.test(root[0])
    ? root[0].replace(' style="', ' style="overflow:visible;')
    : root[0].replace(/>$/, ' style="overflow:visible">')
  const tag = styled.replace(/>$/, ` viewBox="0 0 ${width} ${height}" preserveAspectRatio="xMidYMid meet">`)
  return svg.slice(0, root.index) + tag + svg.slice(root.index + root[0].length)
}

/** The largest canvas that the browser draws on; a larger one stays empty without a word. */
const CANVAS_SIDE = 65_535
const CANVAS_AREA = 16_384 ** 2

/** Double size for a sharp picture, or as much as a canvas holds. */
export const pngScale = (width: number, height: number): number =>
  Math.min(2, CANVAS_SIDE / Math.max(width, height), Math.sqrt(CANVAS_AREA / (width * height)))

export async function svgToPngBlob(svg: string): Promise<Blob> {
  const image = new Image()
  await new Promise<void>((resolve, reject) => {
    image.onload = () => resolve()
    image.onerror = () => reject(new Error('导出的图形加载失败'))
    // From an object's address, a drawing with HTML in it could be drawn but not read back.
    image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
  })
  const width = image.naturalWidth || image.width
  const height = image.naturalHeight || image.height
  if (!width || !height) throw new Error('导出的图形尺寸是 0')
  const scale = pngScale(width, height)
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.floor(width * scale))
  canvas.height = Math.max(1, Math.floor(height * scale))
  const context = canvas.getContext('2d')
  if (!context) throw new Error('拿不到 2D 画布上下文')
  context.scale(scale, scale)
  context.drawImage(image, 0, 0, width, height)
  const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))
  if (!png) throw new Error('导出 PNG 失败')
  return png
}
