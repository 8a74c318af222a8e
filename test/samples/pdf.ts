/*
 * Writes a small PDF by hand: numbered objects first, then a table of their byte offsets, which is
 * why everything is kept as Buffers and measured in bytes.
 */
import sharp from 'sharp'

/** A4 in points. */
const [WIDTH, HEIGHT] = [595, 842]

/** Puts JPEG pictures into a document, one on each page. */
export async function pdfOf(pictures: Buffer[]): Promise<Buffer> {
  const objects: Buffer[] = []
  const add = (text: string, stream?: Buffer) =>
    objects.push(
      Buffer.concat([
        Buffer.from(`${objects.length + 1} 0 obj\n${text}\n`),
        ...(stream ? [Buffer.from('stream\n'), stream, Buffer.from('\nendstream\n')] : []),
        Buffer.from('endobj\n'),
      ]),
    )
  // Objects 1 and 2 are the catalogue and the page list, then each picture takes three: page,
  // drawing, image. The second page is therefore object 6, and the order of the add calls below
  // must match.
  const pages = pictures.map((_, i) => 3 + 3 * i)
  add('<< /Type /Catalog /Pages 2 0 R >>')
  add(`<< /Type /Pages /Count ${pages.length} /Kids [${pages.map((id) => `${id} 0 R`).join(' ')}] >>`)
  for (const [i, picture] of pictures.entries()) {
    const { width, height } = await sharp(picture).metadata()
    // An image fills a unit square, so this matrix stretches it over the whole page, whatever its
    // proportions.
    const drawing = Buffer.from(`${WIDTH} 0 0 ${HEIGHT} 0 0 cm /Photo Do`)
    add(
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${WIDTH} ${HEIGHT}] /Contents ${pages[i]! + 1} 0 R ` +
        `/Resources << /XObject << /Photo ${pages[i]! + 2} 0 R >> >> >>`,
    )
    add(`<< /Length ${drawing.length} >>`, drawing)
    add(
      `<< /Type /XObject /Subtype /Image /Width ${width} /Height ${height} /ColorSpace /DeviceRGB ` +
        `/BitsPerComponent 8 /Filter /DCTDecode /Length ${picture.length} >>`,
      picture,
    )
  }
  const head = Buffer.from('%PDF-1.4\n')
  let at = head.length
  // Entries must be 20 bytes long, hence the blank before the line break.
  const places = objects.map((object) => {
    const line = `${String(at).padStart(10, '0')} 00000 n \n`
    at += object.length
    return line
  })
  const size = objects.length + 1
  const tail =
    `xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}` +
    `trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${at}\n%%EOF\n`
  return Buffer.concat([head, ...objects, Buffer.from(tail)])
}
