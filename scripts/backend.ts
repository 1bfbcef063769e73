// Runs the stand-in backend where a build without a backend address looks for one.

import { DEVELOPMENT_PORT } from '../src/main/backend/baseUrl.ts'
import { startPrintingBackend } from '../test/support/backend/backend.ts'

const backend = await startPrintingBackend(DEVELOPMENT_PORT)
process.once('SIGINT', backend.close)
process.once('SIGTERM', backend.close)
