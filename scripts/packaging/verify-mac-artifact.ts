/*
 * Checks a built macOS artifact for the architecture given as the first argument and reports the
 * findings; the second argument is optional.
 */
import { Refusal, runStep } from '../lib/pipelineStep.ts'
import { isArch } from './binaryHeader.ts'
import { reportMacArtifact, verifyMacArtifact } from './checks/macArtifact.ts'

await runStep('verify-mac-artifact', (step) => {
  const [arch, distRoot] = step.args
  if (!isArch(arch)) {
    throw new Refusal('usage: node scripts/packaging/verify-mac-artifact.ts <arm64|x64> [distRoot]')
  }
  reportMacArtifact(verifyMacArtifact(arch, distRoot), step)
})
