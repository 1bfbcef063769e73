// An embedding model of the real one's size and cost. Its vectors mean nothing.

import fs from 'node:fs'
import path from 'node:path'
import { EMBEDDING_DIM as WIDTH } from '@kelo/shared-types'
import proto from 'onnx-proto'
import { MODEL_LAYOUT, ONNX_FILE } from '../../src/main/models/layout.ts'
import { PINS_FILE_NAME } from '../../src/main/models/pins.ts'
import { writeGeneratedModels } from '../../test/support/generatedModels/modelsFolder.ts'
import { encodeModel, floats, node, value } from '../../test/support/generatedModels/onnxGraph.ts'

/**
 * The token table has this many rows, and the tokenizer is padded to as many entries. The two must
 * agree, or the tokenizer could give an id for which Gather finds no row.
 */
const PIECES = 250_002
const LAYERS = 12
const INNER_WIDTH = 4 * WIDTH

function bytes(name: string, dims: [number, number]) {
  // A fixed pattern, so each run writes the same weights. Read as INT8, values above 127 turn
  // negative: index 8 gives 248, which counts as -8.
  const rawData = Uint8Array.from({ length: dims[0] * dims[1] }, (_, index) => (index * 31) % 251)
  return { name, dims, dataType: proto.onnx.TensorProto.DataType.INT8, rawData }
}

/** The nodes of `output = input × weights`, computed in eight bits. */
function product(input: string, weights: string, output: string) {
  const [coarse, scale, zero] = [`${output}.coarse`, `${output}.scale`, `${output}.zero`]
  // DynamicQuantizeLinear has three outputs where node() is given one name, so the list is put in
  // afterwards. The integer sums become floats and are shrunk by the shared constant tiny, not by
  // the measured scale.
  return [
    { ...node('DynamicQuantizeLinear', [input], coarse), output: [coarse, scale, zero] },
    node('MatMulInteger', [coarse, weights, zero], `${output}.sum`),
    node('Cast', [`${output}.sum`], `${output}.float`, {
      to: proto.onnx.TensorProto.DataType.FLOAT,
    }),
    node('Mul', [`${output}.float`, 'tiny'], output),
  ]
}

function layer(index: number) {
  const name = (part: string) => `layer${index}.${part}`
  // Layers are chained by name alone: layer 0 reads embedded, layer 3 reads layer2.out.
  const input = index === 0 ? 'embedded' : `layer${index - 1}.out`
  const constants = [
    ...['query', 'key', 'value', 'mix'].map((part) => bytes(name(`${part}.w`), [WIDTH, WIDTH])),
    bytes(name('widen.w'), [WIDTH, INNER_WIDTH]),
    bytes(name('narrow.w'), [INNER_WIDTH, WIDTH]),
  ]
  // ONNX wants each node after those whose outputs it reads. Queries times transposed keys give a
  // table of tokens by tokens, so this part's cost grows with the square of the text's length. The
  // final Add needs narrow to restore the input's width.
  const nodes = [
    ...['query', 'key', 'value'].flatMap((part) => product(input, name(`${part}.w`), name(part))),
    node('Transpose', [name('key')], name('columns'), { perm: [0, 2, 1] }),
    node('MatMul', [name('query'), name('columns')], name('scores')),
    node('Softmax', [name('scores')], name('attention'), { axis: 2 }),
    node('MatMul', [name('attention'), name('value')], name('seen')),
    ...product(name('seen'), name('mix.w'), name('mix')),
    ...product(name('mix'), name('widen.w'), name('widen')),
    node('Relu', [name('widen')], name('active')),
    ...product(name('active'), name('narrow.w'), name('narrow')),
    node('Add', [input, name('narrow')], name('out')),
  ]
  return { constants, nodes }
}

function graph(): Uint8Array {
  const layers = Array.from({ length: LAYERS }, (_, index) => layer(index))
  return encodeModel({
    inputs: [value('input_ids', 'int64', ['batch', 'tokens'])],
    outputs: [value('last_hidden_state', 'float32', ['batch', 'tokens', WIDTH])],
    constants: [
      bytes('pieces', [PIECES, WIDTH]),
      floats('tiny', [1], () => 1e-4),
      ...layers.flatMap(({ constants }) => constants),
    ],
    nodes: [
      node('Gather', ['pieces', 'input_ids'], 'rows'),
      node('Cast', ['rows'], 'embedded', { to: proto.onnx.TensorProto.DataType.FLOAT }),
      ...layers.flatMap(({ nodes }) => nodes),
      node('Identity', [`layer${LAYERS - 1}.out`], 'last_hidden_state'),
    ],
  })
}

/** Fills `root` with the generated models, the embedding model among them at full size. */
export function writeFullSizeModels(root: string): string {
  // Has to come first: the steps below overwrite its ONNX file and edit the tokenizer and pins it
  // wrote.
  writeGeneratedModels(root)
  const { dir } = MODEL_LAYOUT.embedding
  fs.writeFileSync(path.join(root, dir, ONNX_FILE), graph())

  const tokenizerFile = path.join(root, dir, 'tokenizer.json')
  const tokenizer = JSON.parse(fs.readFileSync(tokenizerFile, 'utf8'))
  // A piece's id is its place in the list, so padding starts after the existing pieces and leaves
  // their ids alone. Id 36 would become ▁10, with a score between -9 and -10.
  for (let id = tokenizer.model.vocab.length; id < PIECES; id += 1) {
    tokenizer.model.vocab.push([`▁${id.toString(36)}`, -9 - id / PIECES])
  }
  fs.writeFileSync(tokenizerFile, JSON.stringify(tokenizer))

  const pinsFile = path.join(root, PINS_FILE_NAME)
  const pins = JSON.parse(fs.readFileSync(pinsFile, 'utf8'))
  // Sizes are read from the disk only now, after the model and the tokenizer have reached their
  // final length.
  for (const name of MODEL_LAYOUT.embedding.files) {
    const { size } = fs.statSync(path.join(root, dir, name))
    pins.embedding.files[name] = { bytes: size, sha256: null }
  }
  fs.writeFileSync(pinsFile, JSON.stringify(pins))
  return root
}
