// The process that erases deleted text, which would hold up every answer in the main process. It
// keeps its priority, since an edit waits while it writes.

import { errorCode, errorName } from '../../../shared/errors.ts'
import { connectToParent } from '../../shell/workerPort.ts'
import { eraseDeleted } from './eraseDeleted.ts'

connectToParent().onMessage(async (file) => {
  try {
    // Only the main process can write to this port.
    await eraseDeleted(file as string)
    process.exit(0)
  } catch (error) {
    console.error(`Kelo: deleted text is not erased yet (${errorCode(error) ?? errorName(error)})`)
    process.exit(1)
  }
})
