/*
 * Checks the wanted architecture and platform, the latter defaulting to the current system's, and
 * passes them to `ensureFfmpeg`, which may delete and reinstall the binary in `node_modules`.
 */
import { Refusal, runStep } from '../lib/pipelineStep.ts'
import { isArch } from './binaryHeader.ts'
import { ensureFfmpeg } from './ffmpegBinary.ts'

const USAGE = 'usage: node scripts/packaging/ensure-ffmpeg-arch.ts <arm64|x64> [platform]'
const SYSTEMS = ['darwin', 'win32', 'linux']

await runStep('ensure-ffmpeg-arch', (step) => {
  const [arch, system = process.platform] = step.args
  if (!isArch(arch)) throw new Refusal(`${USAGE}, got arch: ${arch}`)
  if (!SYSTEMS.includes(system)) throw new Refusal(`${USAGE}, got platform: ${system}`)
  ensureFfmpeg(system, arch, step)
})
