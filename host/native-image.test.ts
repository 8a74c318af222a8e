/*
 * Feeds real and made-up file contents to `nativeImage` and compares emptiness and size in one go,
 * with a width of 0 standing for an empty picture. The PNG and JPEG are encoded from one red
 * picture, while the icon is put together by hand.
 */
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { nativeImage } from './native-image'

const red = sharp({ create: { width: 30, height: 20, channels: 3, background: '#f00' } })

/** An icon file that holds the pictures as they are. */
function ico(sizes: number[]): Buffer {
  // A side is one byte, so 256 is written as 0, which the reader turns back into 256.
  const entries = sizes.map((size) => Buffer.from([size % 256, size % 256, ...Array<number>(14).fill(0)]))
  return Buffer.concat([Buffer.from([0, 0, 1, 0, sizes.length, 0]), ...entries])
}

test('pictures tell their size, and other files are empty pictures', async () => {
  const cases: [Buffer, number, number][] = [
    [await red.clone().png().toBuffer(), 30, 20],
    [
      await red
        .clone()
        .jpeg({ progressive: true })
        .withExif({ IFD0: { Copyright: 'x' } })
        .toBuffer(),
      30,
      20,
    ],
    [ico([16, 256, 32]), 256, 256],
    [Buffer.from('no picture at all, but long enough'), 0, 0],
    [Buffer.alloc(0), 0, 0],
    [Buffer.from([0xff, 0xd8, 0xff]), 0, 0],
  ]
  for (const [data, width, height] of cases) {
    const image = nativeImage.createFromBuffer(data)
    expect([image.isEmpty(), image.getSize()]).toEqual([width === 0, { width, height }])
  }
  expect(nativeImage.createFromPath('/no/such/icon.png').isEmpty()).toBe(true)
})
