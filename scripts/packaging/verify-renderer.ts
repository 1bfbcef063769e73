// Loads the built page in a hidden Electron window, as a package would: npm run verify:renderer

import { spawnSync } from 'node:child_process'
import path from 'node:path'
import { findElectron } from '../lib/findElectron.ts'
import { Refusal, runStep } from '../lib/pipelineStep.ts'
import { OUT_DIR } from '../lib/project.ts'
import { bundleRendererCheck } from './rendererCheck/bundleRendererCheck.ts'

await runStep('verify', async () => {
  const electron = findElectron()
  if (!electron) throw new Refusal("Electron's binary could not be downloaded", 'FAIL')
  const script = await bundleRendererCheck(path.join(OUT_DIR, 'verify-renderer'))
  process.exitCode = spawnSync(electron, [script], { stdio: 'inherit' }).status ?? 1
})
