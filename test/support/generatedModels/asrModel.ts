import fs from 'node:fs'
import path from 'node:path'
import { encodeModel, floats, integers, node, value } from './onnxGraph.ts'
import { MEL_BANDS, VOCABULARY, WORD_SCALE, wordBand } from './tones.ts'

const BLANK = VOCABULARY.length
const CLASSES = BLANK + 1
// After the classes come the logits for advancing by zero to four frames.
const LOGITS = CLASSES + 5
const ADVANCE_ONE_FRAME = CLASSES + 1
const SUBSAMPLING = 8
/** The power of a tone of amplitude 0.02 or so; anything quieter is silence. */
const SILENCE_POWER = 60

/** Undoes the recognizer's pre-emphasis and band scaling, so that all words are equally loud. */
function loudnessWeight(band: number): number {
  const emphasis = 1 + 0.97 ** 2 - 2 * 0.97 * Math.cos((2 * Math.PI * WORD_SCALE.hz(band)) / 16_000)
  return 1 / (emphasis * WORD_SCALE.height(band))
}

/** Finds the loudest word of each 80 ms frame and emits it where it begins and then holds. */
function encoder(): Uint8Array {
  const hears = (word: number, band: number) =>
    word !== BLANK && Math.abs(band - wordBand(word)) <= 1
  const beginsAndHolds = [-1, 1, 1]
  const onsetBias = (logit: number) => {
    if (logit < BLANK) return -1
    return logit === BLANK || logit === ADVANCE_ONE_FRAME ? 0.5 : 0
  }

  return encodeModel({
    inputs: [value('logMel', 'float32', ['N', MEL_BANDS, 'T']), value('length', 'int64', ['N'])],
    outputs: [value('logits', 'float32', ['N', LOGITS, 'F']), value('frames', 'int64', ['N'])],
    constants: [
      floats('bands', [CLASSES, MEL_BANDS, 1], (word, band) =>
        hears(word, band) ? loudnessWeight(band) : 0,
      ),
      floats('frameSum', [CLASSES, 1, SUBSAMPLING], () => 1),
      floats('silence', [CLASSES], (word) => (word === BLANK ? SILENCE_POWER : 0)),
      floats('onset', [LOGITS, CLASSES, 3], (logit, word, frame) =>
        logit === word && word !== BLANK ? (beginsAndHolds[frame] ?? 0) : 0,
      ),
      floats('onsetBias', [LOGITS], onsetBias),
      integers('roundUp', [SUBSAMPLING - 1]),
      integers('subsampling', [SUBSAMPLING]),
    ],
    nodes: [
      node('Exp', ['logMel'], 'power'),
      node('Conv', ['power', 'bands'], 'wordPower'),
      node('Conv', ['wordPower', 'frameSum', 'silence'], 'framePower', {
        group: CLASSES,
        strides: [SUBSAMPLING],
        pads: [0, SUBSAMPLING - 1],
      }),
      node('Hardmax', ['framePower'], 'loudest', { axis: 1 }),
      node('Conv', ['loudest', 'onset', 'onsetBias'], 'logits', { pads: [1, 1] }),
      node('Add', ['length', 'roundUp'], 'paddedLength'),
      node('Div', ['paddedLength', 'subsampling'], 'frames'),
    ],
    metadata: {
      vocab_size: VOCABULARY.length,
      subsampling_factor: SUBSAMPLING,
      pred_rnn_layers: 1,
      pred_hidden: 1,
      feat_dim: MEL_BANDS,
      normalize_type: 'NA',
      // sherpa-onnx picks token-and-duration decoding by this word in the address.
      url: 'generated-tdt',
    },
  })
}

function decoder(): Uint8Array {
  const state = (name: string) => value(name, 'float32', [1, 1, 1])
  return encodeModel({
    inputs: [
      value('targets', 'int32', [1, 1]),
      value('length', 'int32', [1]),
      state('h'),
      state('c'),
    ],
    outputs: [state('outputs'), value('lengths', 'int32', [1]), state('nextH'), state('nextC')],
    nodes: [
      node('Identity', ['h'], 'outputs'),
      node('Identity', ['length'], 'lengths'),
      node('Identity', ['h'], 'nextH'),
      node('Identity', ['c'], 'nextC'),
    ],
  })
}

function joiner(): Uint8Array {
  return encodeModel({
    inputs: [value('encoded', 'float32', [1, LOGITS, 1]), value('decoded', 'float32', [1, 1, 1])],
    outputs: [value('logits', 'float32', [1, 1, 1, LOGITS])],
    constants: [integers('shape', [1, 1, 1, LOGITS])],
    nodes: [node('Reshape', ['encoded', 'shape'], 'logits')],
  })
}

/** Writes a transducer that sherpa-onnx loads and that hears the words of `VOCABULARY`. */
export function writeAsrModel(dir: string): void {
  const tokens = [...VOCABULARY.map((word) => `▁${word}`), '<blk>']
  fs.mkdirSync(dir, { recursive: true })
  fs.writeFileSync(path.join(dir, 'encoder.int8.onnx'), encoder())
  fs.writeFileSync(path.join(dir, 'decoder.int8.onnx'), decoder())
  fs.writeFileSync(path.join(dir, 'joiner.int8.onnx'), joiner())
  fs.writeFileSync(path.join(dir, 'tokens.txt'), tokens.map((t, id) => `${t} ${id}\n`).join(''))
}
