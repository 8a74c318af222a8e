// Writes a tiny wake-word model for tests. It hears each token of the wake phrase as a tone of its own, so the real
// engine can be fed with sounds that a test makes itself.
import fs from 'node:fs'
import path from 'node:path'
import { SAMPLE_RATE, WAKE_WORD_PINYIN } from './wakeWordModel'
import { wrapPcmWav } from './wav'

const phrase = WAKE_WORD_PINYIN.split(' ')
/**
 * A Set keeps the order of first appearance, so q, īng, h and é get the ids 2 to 5, behind the
 * blank at 0. The id is also the token's number in tokens.txt and its column in the weights.
 */
const tokens = ['<blk>', '<unk>', ...new Set(phrase)]
const TONE_SECONDS = 0.2

/** Number of filter bands that the engine splits the sound into; each token owns one. */
const BANDS = 80
/**
 * Ids 2 to 5 own the bands 12, 22, 32 and 42, far enough apart to keep the tones distinct. An id
 * above 8 would fall outside the 80 bands.
 */
const bandOf = (token: number) => 12 + (token - 2) * 10

/**
 * Finds the middle of the token's band. The bands lie evenly on the mel scale between 20 and 7600
 * Hz, so the middle is worked out in mel and turned back: band 12 gives about 474 mel, or 366 Hz.
 * Limits other than the engine's own would put the tone into a wrong band.
 */
function pitchOf(token: number): number {
  const mel = (hz: number) => 1127 * Math.log(1 + hz / 700)
  const [low, high] = [mel(20), mel(7600)]
  const middle = low + ((bandOf(token) + 1) * (high - low)) / (BANDS + 1)
  return 700 * (Math.exp(middle / 1127) - 1)
}

/** The wake phrase as the model hears it, or any other order of its tokens; 16 kHz, with a pause behind it. */
export function spoken(text = phrase, pauseSeconds = 0.6): Float32Array {
  const length = Math.round(TONE_SECONDS * SAMPLE_RATE)
  const samples = new Float32Array(text.length * length + Math.round(pauseSeconds * SAMPLE_RATE))
  text.forEach((token, i) => {
    const step = (2 * Math.PI * pitchOf(tokens.indexOf(token))) / SAMPLE_RATE
    for (let n = 0; n < length; n++) samples[i * length + n] = 0.4 * Math.sin(step * n)
  })
  return samples
}

/** Samples as a WAV; further channels stay silent. */
export function wavOf(samples: Float32Array, channels = 1): Buffer {
  const pcm = Buffer.alloc(samples.length * 2 * channels)
  samples.forEach((value, i) => pcm.writeInt16LE(Math.round(value * 32_767), i * 2 * channels))
  return wrapPcmWav(pcm, SAMPLE_RATE, channels)
}

export function writeToneModel(dir: string): void {
  const V = tokens.length
  // The encoder gets 16 frames at a time and its Slice keeps 0, 4, 8 and 12, hence the output
  // length of T / 4. The states h and c pass through unchanged.
  const T = 16
  const weights = new Float32Array(BANDS * V)
  const bias = new Float32Array(V)
  // A token that was just heard is not heard again at once.
  const memory = new Float32Array(V * V)
  bias[1] = -50
  for (let k = 2; k < V; k++) {
    for (let band = 0; band < BANDS; band++) {
      // The weights of one token add up to 0, so a rise of all bands alike changes nothing. With
      // the bias the score is 3 * (own band - mean of all bands) - 12, which beats the blank's 0
      // once the band stands more than 4 above the mean. Right after the same token, the -60
      // raises that to 24.
      weights[band * V + k] = 3 * ((band === bandOf(k) ? 1 : 0) - 1 / BANDS)
    }
    bias[k] = -12
    memory[k * V + k] = -60
  }
  const ints = (value: number) => new BigInt64Array([BigInt(value)])
  const files = {
    'encoder.onnx': model(
      [
        node('Slice', ['x', 'start', 'end', 'axis', 'step'], ['x4']),
        node('MatMul', ['x4', 'weights'], ['scores']),
        node('Add', ['scores', 'bias'], ['encoder_out']),
        node('Identity', ['h'], ['next_h']),
        node('Identity', ['c'], ['next_c']),
      ],
      [
        tensor('start', [1], ints(0)),
        tensor('end', [1], ints(T)),
        tensor('axis', [1], ints(1)),
        tensor('step', [1], ints(4)),
        tensor('weights', [BANDS, V], weights),
        tensor('bias', [V], bias),
      ],
      [value('x', ['N', T, BANDS]), value('h', [1, 'N', 4]), value('c', [1, 'N', 4])],
      [value('encoder_out', ['N', T / 4, V]), value('next_h', [1, 'N', 4]), value('next_c', [1, 'N', 4])],
      {
        model_type: 'lstm',
        version: 1,
        num_encoder_layers: 1,
        T,
        decode_chunk_len: T,
        rnn_hidden_size: 4,
        d_model: 4,
      },
    ),
    'decoder.onnx': model(
      [
        node('Gather', ['y', 'one'], ['last'], { axis: 1 }),
        node('Gather', ['memory', 'last'], ['decoder_out'], { axis: 0 }),
      ],
      [tensor('one', [], ints(1)), tensor('memory', [V, V], memory)],
      [value('y', ['N', 2], INT64)],
      [value('decoder_out', ['N', V])],
      { vocab_size: V, context_size: 2 },
    ),
    'joiner.onnx': model(
      [node('Add', ['encoder_out', 'decoder_out'], ['logit'])],
      [],
      [value('encoder_out', ['N', V]), value('decoder_out', ['N', V])],
      [value('logit', ['N', V])],
      { joiner_dim: V },
    ),
    'tokens.txt': tokens.map((token, i) => `${token} ${i}\n`).join(''),
  }
  fs.mkdirSync(dir, { recursive: true })
  for (const [name, content] of Object.entries(files)) fs.writeFileSync(path.join(dir, name), content)
}

// The model files are protocol buffers: fields of a number and either a whole number or bytes.

const FLOAT = 1
const INT64 = 7

/**
 * Seven bits a byte, lowest first, with the top bit set while more follow: 300 becomes 172, 2.
 * Takes whole numbers from 0 up.
 */
function varint(value: number): Buffer {
  const bytes: number[] = []
  let rest = value
  for (; rest > 127; rest = Math.floor(rest / 128)) bytes.push((rest % 128) | 128)
  return Buffer.from([...bytes, rest])
}

const int = (field: number, content: number) => Buffer.concat([varint(field << 3), varint(content)])

/**
 * The length counts bytes, not characters, so text is encoded first. Nested messages are written
 * the same way, from the inside out.
 */
function bytes(field: number, content: Uint8Array | string): Buffer {
  const body = Buffer.from(content)
  return Buffer.concat([varint((field << 3) | 2), varint(body.length), body])
}

const each = <T>(items: T[], write: (item: T) => Buffer) => Buffer.concat(items.map(write))

/**
 * Takes the whole buffer behind the array, so the data must not be a view of part of a larger one.
 * Empty dims make a scalar, which lets the decoder's first Gather drop the axis.
 */
const tensor = (name: string, dims: number[], data: Float32Array | BigInt64Array) =>
  Buffer.concat([
    each(dims, (dim) => int(1, dim)),
    int(2, data instanceof Float32Array ? FLOAT : INT64),
    bytes(8, name),
    bytes(9, new Uint8Array(data.buffer)),
  ])

const value = (name: string, dims: (number | string)[], type = FLOAT) => {
  const shape = each(dims, (dim) => bytes(1, typeof dim === 'string' ? bytes(2, dim) : int(1, dim)))
  return Buffer.concat([bytes(1, name), bytes(2, bytes(1, Buffer.concat([int(1, type), bytes(2, shape)])))])
}

const node = (op: string, inputs: string[], outputs: string[], attributes: Record<string, number> = {}) =>
  Buffer.concat([
    each(inputs, (input) => bytes(1, input)),
    each(outputs, (output) => bytes(2, output)),
    bytes(4, op),
    each(Object.entries(attributes), ([name, content]) =>
      bytes(5, Buffer.concat([bytes(1, name), int(3, content), int(20, 2)])),
    ),
  ])

function model(
  nodes: Buffer[],
  constants: Buffer[],
  inputs: Buffer[],
  outputs: Buffer[],
  metadata: Record<string, string | number>,
): Buffer {
  // Constants are left out of the inputs, so the engine need not supply them. Nodes find their
  // values by name and must stand after the nodes they read from.
  const graph = Buffer.concat([
    each(nodes, (item) => bytes(1, item)),
    bytes(2, 'tones'),
    each(constants, (item) => bytes(5, item)),
    each(inputs, (item) => bytes(11, item)),
    each(outputs, (item) => bytes(12, item)),
  ])
  return Buffer.concat([
    int(1, 8),
    bytes(7, graph),
    bytes(8, int(2, 13)),
    each(Object.entries(metadata), ([name, content]) =>
      bytes(14, Buffer.concat([bytes(1, name), bytes(2, String(content))])),
    ),
  ])
}
