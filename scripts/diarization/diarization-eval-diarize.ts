// The child of `diarization-eval export`: ONNX Runtime cannot share a process with sherpa-onnx.
// It writes the turns of one recording to standard output, and nothing else.

import { createSortformerDiarizer } from '../../src/main/asr/sortformer/diarizer.ts'
import { openWav } from '../../src/main/asr/wav.ts'
import { parseOptions, runProgram } from './commandLine.ts'

await runProgram('diarization-eval-diarize', async (args) => {
  const options = parseOptions(args)
  const diarDir = options.required('--diar-dir')
  const wav = openWav(options.required('--wav'))

  const diarizer = await createSortformerDiarizer(diarDir)
  const turns = await diarizer.process(wav).finally(() => diarizer.release())
  process.stdout.write(JSON.stringify(turns))
})
