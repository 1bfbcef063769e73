// The speech-recognition process. It loads sherpa-onnx, and so must never load ONNX Runtime.

import { connectToParent } from '../../shell/workerPort.ts'
import { followTimeZone } from '../../util/timeZone.ts'
import { lowerOwnPriority } from '../../workers/priority.ts'
import { errorReply } from '../../workers/replies.ts'
import { Transcriber } from '../transcription/transcriber.ts'
import type { AsrJob, WorkerIn, WorkerOut } from './protocol.ts'

lowerOwnPriority()

const parent = connectToParent()
let transcriber: Transcriber | undefined

async function runJob(job: AsrJob): Promise<WorkerOut> {
  if (!transcriber) throw new Error('asrWorker: received a job before init')

  const { jobId, wavPath } = job
  switch (job.kind) {
    case 'transcribe': {
      // This process may have been started for a recording in another zone.
      followTimeZone()
      const start = new Date(job.nowMs ?? Date.now())
      const recognised = await transcriber.transcribeOnly(wavPath, job.req, start)
      return { kind: 'transcribed', jobId, ...recognised }
    }
    case 'transcribeExisting': {
      const { transcript, words } = await transcriber.transcribeExisting(wavPath)
      return { kind: 'transcribedExisting', jobId, result: transcript, words }
    }
    case 'assign': {
      const result = await transcriber.assign(wavPath, job.diarSegments, job.ceiling)
      return { kind: 'assigned', jobId, result }
    }
  }
}

parent.onMessage(async (message) => {
  // Only our own host can write to this port.
  const request = message as WorkerIn
  try {
    if (request.kind === 'init') transcriber = new Transcriber(request)
    else parent.post(await runJob(request))
  } catch (error) {
    parent.post(errorReply(request, error))
  }
})
