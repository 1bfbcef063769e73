/*
 * Renders the glass icon into the build folder, on macOS only. `ICTOOL` in the environment is
 * handed on as the renderer's path, undefined when unset.
 */
import { runTool } from '../lib/commands.ts'
import { Refusal, runStep } from '../lib/pipelineStep.ts'
import { BUILD_DIR } from '../lib/project.ts'
import { renderGlassIcon } from './app/glass.ts'
import { wroteIcon } from './app/raster.ts'

await runStep('make-icon-glass', ({ say }) => {
  if (process.platform !== 'darwin') {
    throw new Refusal("macOS only — Icon Composer's renderer exists nowhere else.")
  }
  say(wroteIcon(renderGlassIcon(BUILD_DIR, runTool, process.env.ICTOOL)))
})
