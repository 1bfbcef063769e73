import path from 'node:path'

export const ASR_DIR_NAME = 'sherpa-onnx-nemo-parakeet-tdt-0.6b-v3-int8'
const DIAR_DIR_NAME = 'diarization'
const DIAR_MODEL_DIR_NAME = 'nemotron-3-diarization'
export const EMBEDDING_MODEL_ID = 'paraphrase-multilingual-MiniLM-L12-v2'

/** The embedding model's weights, in their 8-bit quantised form. */
export const ONNX_FILE = 'onnx/model_quantized.onnx'

export const MODEL_NAMES = ['asr', 'diar', 'embedding'] as const
export type ModelName = (typeof MODEL_NAMES)[number]

interface ModelLayout {
  /** The repository on the download source. */
  repo: string
  /** The model's folder under a models root. */
  dir: string
  /** In the order of download, named as in the repository. */
  files: readonly string[]
  /** The file in the models root that records a clean digest sweep of this model. */
  marker: string
}

export const MODEL_LAYOUT: Record<ModelName, ModelLayout> = {
  asr: {
    repo: ASR_DIR_NAME,
    dir: ASR_DIR_NAME,
    files: ['encoder.int8.onnx', 'decoder.int8.onnx', 'joiner.int8.onnx', 'tokens.txt'],
    marker: '.kelo-model-digests-verified',
  },
  diar: {
    repo: 'Nemotron-3-Diarization-ONNX',
    dir: path.join(DIAR_DIR_NAME, DIAR_MODEL_DIR_NAME),
    files: ['embed.onnx', 'step_int8.onnx', 'mel_filters.bin', 'silence_embeds.bin'],
    marker: '.kelo-diarization-digests-verified',
  },
  embedding: {
    repo: EMBEDDING_MODEL_ID,
    dir: EMBEDDING_MODEL_ID,
    files: [
      'config.json',
      'tokenizer.json',
      'tokenizer_config.json',
      'special_tokens_map.json',
      ONNX_FILE,
    ],
    marker: '.kelo-embedding-digests-verified',
  },
}

export const OBSOLETE_PYANNOTE_DIR = path.join(
  DIAR_DIR_NAME,
  'sherpa-onnx-pyannote-segmentation-3-0',
)

/** What the earlier diarizer left in a models root. */
export const OBSOLETE_DIAR_REL_PATHS = [
  path.join(OBSOLETE_PYANNOTE_DIR, 'model.onnx'),
  path.join(DIAR_DIR_NAME, 'embedding.onnx'),
]

export interface ModelPaths {
  asrDir: string
  diarDir: string
}

export function modelPaths(root: string): ModelPaths {
  return {
    asrDir: path.join(root, MODEL_LAYOUT.asr.dir),
    diarDir: path.join(root, MODEL_LAYOUT.diar.dir),
  }
}

export function perModel<T>(make: (name: ModelName) => T): Record<ModelName, T> {
  return { asr: make('asr'), diar: make('diar'), embedding: make('embedding') }
}
