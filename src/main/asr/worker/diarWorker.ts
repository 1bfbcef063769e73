// The diarization process. It loads ONNX Runtime, and so must never load sherpa-onnx.

import { connectToParent } from '../../shell/workerPort.ts'
import { lowerOwnPriority } from '../../workers/priority.ts'
import { errorReply } from '../../workers/replies.ts'
import { createSortformerDiarizer, type SortformerDiarizer } from '../sortformer/diarizer.ts'
import { openWav } from '../wav.ts'
import type { DiarJob, DiarWorkerIn, DiarWorkerOut } from './protocol.ts'

lowerOwnPriority()

const parent = connectToParent()
const reply: (message: DiarWorkerOut) => void = parent.post
// Kept while still pending, because the first job arrives before the models have loaded.
let diarizer: Promise<SortformerDiarizer> | undefined

async function diarize({ jobId, wavPath }: DiarJob): Promise<void> {
  if (!diarizer) throw new Error('diarWorker: received a job before init')

  const loaded = await diarizer
  const wav = openWav(wavPath)
  try {
    const segments = await loaded.process(wav, (progress) =>
      reply({ kind: 'progress', jobId, progress }),
    )
    reply({ kind: 'diarized', jobId, segments })
  } finally {
    wav.close()
  }
}

parent.onMessage(async (message) => {
  // Only our own host can write to this port.
  const request = message as DiarWorkerIn
  try {
    if (request.kind === 'init') {
      diarizer = createSortformerDiarizer(request.diarDir, request)
      await diarizer
    } else {
      await diarize(request)
    }
  } catch (error) {
    reply(errorReply(request, error))
  }
})
