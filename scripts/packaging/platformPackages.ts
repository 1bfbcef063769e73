// sherpa-onnx and sqlite-vec keep their binaries in one package per system, and npm installs only
// those of the machine that it runs on.

import { hash } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import { z } from 'zod'
import { runCommand, scratchFolder } from '../lib/commands.ts'
import type { Log } from '../lib/pipelineStep.ts'
import { ROOT } from '../lib/project.ts'

/** Each library has its own word for Windows. */
export function platformPackages(system: string, arch: string) {
  const isWindows = system === 'win32'
  return {
    speech: `sherpa-onnx-${isWindows ? 'win' : system}-${arch}`,
    vectors: `sqlite-vec-${isWindows ? 'windows' : system}-${arch}`,
  }
}

/** ONNX Runtime has the binaries of all systems in one package. */
export const onnxBinding = (system: string, arch: string) =>
  `onnxruntime-node/bin/napi-v6/${system}/${arch}/onnxruntime_binding.node`

const lockedPackage = z.object({ version: z.string().regex(/^[\w.-]+$/), integrity: z.string() })

function readJson(file: string) {
  return fs.existsSync(file) ? JSON.parse(fs.readFileSync(file, 'utf8')) : undefined
}

/** Unpacked by hand, since `npm install --os` would take away the bundler's own binaries. */
function install(name: string, { version, integrity }: z.infer<typeof lockedPackage>, to: string) {
  using scratch = scratchFolder('kelo-package-')
  const cwd = scratch.path
  // Through the shell, because npm is a batch file on Windows.
  runCommand(`npm pack --loglevel=error ${name}@${version}`, [], { cwd, shell: true })

  const tarball = `${name}-${version}.tgz`
  const digest = hash('sha512', fs.readFileSync(path.join(cwd, tarball)), 'base64')
  if (`sha512-${digest}` !== integrity) {
    throw new Error(`${tarball} does not have the digest that package-lock.json gives for it`)
  }
  runCommand('tar', ['-xzf', tarball], { cwd })
  fs.rmSync(to, { recursive: true, force: true })
  fs.cpSync(path.join(cwd, 'package'), to, { recursive: true })
}

/** Adds the target's packages, at their locked versions, beside the machine's own. */
export function installPlatformPackages(system: string, arch: string, { say }: Log): void {
  const { packages } = readJson(path.join(ROOT, 'package-lock.json'))
  for (const name of Object.values(platformPackages(system, arch))) {
    const locked = lockedPackage.parse(packages[`node_modules/${name}`])
    const folder = path.join(ROOT, 'node_modules', name)
    if (readJson(path.join(folder, 'package.json'))?.version === locked.version) continue
    say(`installing ${name}@${locked.version}`)
    install(name, locked, folder)
  }
}
