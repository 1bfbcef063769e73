import { onTestFinished } from 'vitest'
import { type StandInBackend, startBackend } from './backend.ts'

/** A stand-in backend that is closed when the running unit test ends. */
export async function testBackend(): Promise<StandInBackend> {
  const backend = await startBackend()
  onTestFinished(backend.close)
  return backend
}
