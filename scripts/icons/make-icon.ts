// The flat application icon, for a machine without Icon Composer. It replaces the glass one.

import fs from 'node:fs'
import path from 'node:path'
import { runStep } from '../lib/pipelineStep.ts'
import { BUILD_DIR } from '../lib/project.ts'
import { raster, wroteIcon } from './app/raster.ts'

await runStep('make-icon', ({ say }) => {
  const icon = path.join(BUILD_DIR, 'icon.png')
  fs.writeFileSync(icon, raster(path.join(BUILD_DIR, 'icon-source.svg')))
  say(wroteIcon(icon))
})
