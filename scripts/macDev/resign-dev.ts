// Lets a checkout record on macOS. Every start in Electron runs it first.

import { runTool } from '../lib/commands.ts'
import { findElectron } from '../lib/findElectron.ts'
import { runStep } from '../lib/pipelineStep.ts'
import { resignForAudio } from './developmentApp.ts'

await runStep('resign-dev', (step) => {
  if (process.platform === 'darwin') resignForAudio(findElectron(), runTool, step)
  else step.say('not macOS — nothing to do')
})
