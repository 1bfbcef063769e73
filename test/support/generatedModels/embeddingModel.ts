// An embedding model that knows a few topics, each one dimension. Words of one topic lie together;
// a text with none of them gets a dimension of its own, by a checksum, and is near nothing else.

import fs from 'node:fs'
import path from 'node:path'
import { EMBEDDING_DIM } from '@kelo/shared-types'
import { ONNX_FILE } from '../../../src/main/models/layout.ts'
import { encodeModel, floats, integers, node, value } from './onnxGraph.ts'

/** The words of a row mean the same to the generated model. The first can also be spoken. */
const SYNONYMS = [
  ['бюджет', 'budget', 'деньги', 'money'],
  ['релиз', 'release', 'запуск', 'launch'],
  ['договор', 'контракт', 'contract', 'agreement'],
] as const

const MAX_TOKENS = 512
const CHECKSUM_WEIGHT = 1e-4

const SPECIAL_TOKENS = {
  bos_token: '<s>',
  pad_token: '<pad>',
  eos_token: '</s>',
  unk_token: '<unk>',
}
const specials = Object.values(SPECIAL_TOKENS)
const LETTERS = '▁abcdefghijklmnopqrstuvwxyzабвгдеёжзийклмнопрстуфхцчшщъыьэюя0123456789'

/** An index past the last dimension lights none. */
const NO_TOPIC = EMBEDDING_DIM
const TOKENS = [
  ...[...specials, ...LETTERS].map((text) => ({ text, topic: NO_TOPIC })),
  ...SYNONYMS.flatMap((words, topic) => words.map((word) => ({ text: `▁${word}`, topic }))),
]

function tokenizer() {
  const metaspace = { type: 'Metaspace', replacement: '▁', add_prefix_space: true }
  const special = (id: string) => ({ SpecialToken: { id, type_id: 0 } })
  return {
    added_tokens: specials.map((content, id) => ({ id, content, special: true })),
    normalizer: { type: 'Lowercase' },
    pre_tokenizer: { type: 'Sequence', pretokenizers: [{ type: 'WhitespaceSplit' }, metaspace] },
    post_processor: {
      type: 'TemplateProcessing',
      single: [special('<s>'), { Sequence: { id: 'A', type_id: 0 } }, special('</s>')],
    },
    decoder: metaspace,
    model: {
      type: 'Unigram',
      unk_id: specials.indexOf('<unk>'),
      vocab: TOKENS.map(({ text }) => [text, -1]),
    },
  }
}

function graph(): Uint8Array {
  return encodeModel({
    inputs: ['input_ids', 'attention_mask', 'token_type_ids'].map((name) =>
      value(name, 'int64', ['batch', 'tokens']),
    ),
    outputs: [value('last_hidden_state', 'float32', ['batch', 'tokens', EMBEDDING_DIM])],
    constants: [
      integers(
        'topics',
        TOKENS.map(({ topic }) => topic),
      ),
      integers('dimensions', [EMBEDDING_DIM]),
      integers('free_dimensions', [EMBEDDING_DIM - SYNONYMS.length]),
      // Looked up by the count of tokens, so that too long an input fails as in the real model.
      integers('first_free', Array(MAX_TOKENS + 1).fill(SYNONYMS.length)),
      integers('token_axis', [1]),
      floats('strong', [2], (lit) => lit),
      floats('faint', [2], (lit) => lit * CHECKSUM_WEIGHT),
    ],
    nodes: [
      node('Gather', ['topics', 'input_ids'], 'topic'),
      node('OneHot', ['topic', 'dimensions', 'strong'], 'meaning'),
      node('ReduceSum', ['input_ids', 'token_axis'], 'id_sum'),
      node('Mod', ['id_sum', 'free_dimensions'], 'checksum'),
      node('ReduceSum', ['attention_mask', 'token_axis'], 'count'),
      node('Gather', ['first_free', 'count'], 'offset'),
      node('Add', ['checksum', 'offset'], 'own_dimension'),
      node('OneHot', ['own_dimension', 'dimensions', 'faint'], 'identity'),
      node('Add', ['meaning', 'identity'], 'last_hidden_state'),
    ],
  })
}

export function writeEmbeddingModel(dir: string): void {
  const weights = path.join(dir, ONNX_FILE)
  fs.mkdirSync(path.dirname(weights), { recursive: true })
  fs.writeFileSync(weights, graph())

  const documents = {
    'config.json': { hidden_size: EMBEDDING_DIM, max_position_embeddings: MAX_TOKENS },
    'tokenizer.json': tokenizer(),
    'tokenizer_config.json': { ...SPECIAL_TOKENS, model_max_length: MAX_TOKENS },
    'special_tokens_map.json': SPECIAL_TOKENS,
  }
  for (const [name, content] of Object.entries(documents)) {
    fs.writeFileSync(path.join(dir, name), JSON.stringify(content))
  }
}
