// Starts the built checkout on macOS with permissions of its own, to try real recording.

import { runTool } from '../lib/commands.ts'
import { findElectron } from '../lib/findElectron.ts'
import { localRunEnv } from '../lib/localRun.ts'
import { runStep } from '../lib/pipelineStep.ts'
import { ROOT } from '../lib/project.ts'
import { openThroughLauncher } from './developmentApp.ts'

await runStep('open-app', (step) => {
  if (process.platform === 'darwin') {
    openThroughLauncher(
      { executable: findElectron(), root: ROOT, env: localRunEnv() },
      runTool,
      step.say,
    )
  } else {
    step.say('macOS only — elsewhere, use `npm start`')
  }
})
