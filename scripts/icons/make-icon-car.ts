/*
 * Compiles the icon catalog in the build folder; anywhere but on macOS it refuses before a tool is
 * run.
 */
import { runTool } from '../lib/commands.ts'
import { Refusal, runStep } from '../lib/pipelineStep.ts'
import { BUILD_DIR } from '../lib/project.ts'
import { compileIconCatalog } from './app/catalog.ts'

await runStep('make-icon-car', ({ say }) => {
  if (process.platform !== 'darwin') throw new Refusal('macOS only — actool exists nowhere else.')
  say(`wrote ${compileIconCatalog(BUILD_DIR, runTool)}`)
})
