// node scripts/packaging/verify-win-artifact.ts [unpackedRoot]

import { runStep } from '../lib/pipelineStep.ts'
import { reportWinArtifact, verifyWinArtifact } from './checks/winArtifact.ts'

// Without an argument, undefined is passed on, and the callee settles which folder to check.
await runStep('verify-win-artifact', (step) => {
  reportWinArtifact(verifyWinArtifact(step.args[0]), step)
})
