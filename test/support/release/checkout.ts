import { execFileSync } from 'node:child_process'
import { hash } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { ROOT } from '../../../scripts/lib/project.ts'
import { onnxBinding, platformPackages } from '../../../scripts/packaging/platformPackages.ts'
import { generatedPins } from '../generatedModels/modelsFolder.ts'
import { type Files, machO, pe, writeFiles } from './binaries.ts'

interface Lock {
  packages: Record<string, { version: string; integrity: string; dev?: true; link?: true }>
}

const SCRIPT_SOURCES = ['package.json', 'package-lock.json', 'scripts', 'src/main', 'src/shared']
const BUILD_SOURCES = [
  'src',
  'bridge',
  'build',
  'resources',
  'vite.config.ts',
  'electron-builder.ts',
]

/**
 * Uses relative names, so it has to run in the package's own folder. For win32 and x64 it copies
 * `win32-x64` to `ffmpeg.exe`; a pair without such a file makes it throw.
 */
const DOWNLOAD_FFMPEG = `
const { npm_config_platform: system, npm_config_arch: arch } = process.env
require('fs').copyFileSync(system + '-' + arch, system === 'win32' ? 'ffmpeg.exe' : 'ffmpeg')`

/**
 * Leaves the chosen variables as JSON in place of a bundle, which is what `baked` parses later.
 */
const BUNDLE = `
const fs = require('fs')
const baked = Object.entries(process.env).filter(([name]) => /^KELO_(API|MODELS|UPDATE_PUBLIC)/.test(name))
fs.mkdirSync('out/main', { recursive: true })
fs.writeFileSync('out/main/index.js', JSON.stringify(Object.fromEntries(baked)))`

/**
 * The empty `package.json` names no module type, so Node runs the `.js` files beside it as
 * CommonJS, whatever type the checkout itself declares.
 */
const commonJs = (name: string, files: Files): Files =>
  Object.fromEntries(
    Object.entries({ 'package.json': '{}', ...files }).map(([file, content]) => [
      `node_modules/${name}/${file}`,
      content,
    ]),
  )

/** Its install step "downloads" from its own folder. */
export const FFMPEG_STAND_IN = commonJs('ffmpeg-static', {
  'install.js': DOWNLOAD_FFMPEG,
  'win32-x64': pe('x64'),
  'darwin-arm64': machO('arm64'),
})

/**
 * The packager is imported by its absolute URL, so its own imports resolve in the project while it
 * works on the current directory.
 */
const TOOL_STAND_INS = {
  ...commonJs('vite', { 'bin/vite.js': BUNDLE }),
  ...commonJs('electron-builder', {
    'cli.js': `import('${pathToFileURL(path.join(import.meta.dirname, 'packager.ts'))}')`,
  }),
}

function copySources(root: string, sources: string[]): void {
  const filter = (file: string) => !/\.test\.tsx?$/.test(file)
  for (const source of sources) {
    fs.cpSync(path.join(ROOT, source), path.join(root, source), { recursive: true, filter })
  }
}

/** Links every installed package that the checkout does not have a version of its own of. */
function linkPackages(root: string, isWanted = (_name: string) => true): void {
  for (const name of fs.readdirSync(path.join(ROOT, 'node_modules'))) {
    const link = path.join(root, 'node_modules', name)
    if (name.startsWith('.') || !isWanted(name) || fs.existsSync(link)) continue
    fs.symlinkSync(path.join(ROOT, 'node_modules', name), link, 'junction')
  }
}

/** The packager does not follow a linked package to its own dependencies, so these are real. */
function copyShippedPackages(root: string): void {
  const { packages }: Lock = JSON.parse(
    fs.readFileSync(path.join(root, 'package-lock.json'), 'utf8'),
  )
  // Hard links cannot cross file systems, so another disk gets full copies. With hard links both
  // trees share their contents, and a write in place here would change the project's file too.
  const isSameDisk = fs.statSync(root).dev === fs.statSync(ROOT).dev
  for (const [folder, { dev, link }] of Object.entries(packages)) {
    // `node_modules/vite` passes, but a scoped or a nested path does not. A nested package comes
    // along with the folder of its parent.
    const isTopLevel = /^node_modules\/[^/]+$/.test(folder)
    if (!isTopLevel || dev || link || !fs.existsSync(path.join(ROOT, folder))) continue
    execFileSync('cp', [
      isSameDisk ? '-al' : '-a',
      path.join(ROOT, folder),
      path.join(root, folder),
    ])
  }
}

/**
 * `edit` has to change the value in place, since what it returns is ignored.
 */
function editJson<Value>(file: string, edit: (value: Value) => void): void {
  const value = JSON.parse(fs.readFileSync(file, 'utf8'))
  edit(value)
  fs.writeFileSync(file, JSON.stringify(value))
}

/** An `npm pack` that hands out small packages, which the lock file is made to vouch for. */
function standInForRegistry(root: string): string {
  const registry = path.join(root, 'registry')
  const targets = [platformPackages('win32', 'x64'), platformPackages('darwin', 'arm64')]

  editJson<Lock>(path.join(root, 'package-lock.json'), ({ packages }) => {
    for (const name of targets.flatMap(Object.values)) {
      const version = '1.0.0'
      // The same folder is refilled for each package. It is called `package` because that is the
      // top folder of an npm tarball.
      writeFiles(path.join(registry, 'package'), {
        'package.json': JSON.stringify({ version }),
        'sherpa-onnx.node': pe('x64'),
        'onnxruntime.dll': pe('x64'),
        'sherpa-onnx-c-api.dll': pe('x64'),
        'vec0.dll': pe('x64'),
      })
      const tarball = path.join(registry, `${name}-${version}.tgz`)
      execFileSync('tar', ['-czf', tarball, 'package'], { cwd: registry })
      const integrity = `sha512-${hash('sha512', fs.readFileSync(tarball), 'base64')}`
      // Replaces the entry that was copied, so version and checksum match the tarball just made.
      packages[`node_modules/${name}`] = { version, integrity }
    }
  })
  const npm = `#!/bin/sh\ncp "${registry}/$(echo "$3" | tr @ -).tgz" .\n`
  fs.writeFileSync(path.join(registry, 'npm'), npm, { mode: 0o755 })
  return registry
}

/** A throwaway copy of the project for the real bundler and packager, with its own `out`. */
export function buildableCheckout(root: string): string {
  copySources(root, [...SCRIPT_SOURCES, ...BUILD_SOURCES])
  writeFiles(root, FFMPEG_STAND_IN)
  copyShippedPackages(root)
  linkPackages(root)
  return root
}

/** A throwaway copy with pinned models, in which a build takes a moment and needs no network. */
export function releasableCheckout(root: string) {
  copySources(root, SCRIPT_SOURCES)
  writeFiles(root, {
    ...FFMPEG_STAND_IN,
    ...TOOL_STAND_INS,
    [`node_modules/${onnxBinding('win32', 'x64')}`]: pe('x64'),
    'src/main/models/pins.json': JSON.stringify(generatedPins()),
  })
  linkPackages(root, (name) => !/^(sherpa-onnx|sqlite-vec)-/.test(name))

  // The registry folder comes first in the PATH, so its `npm` is found before the real one.
  return {
    root,
    env: { PATH: [standInForRegistry(root), process.env.PATH].join(path.delimiter) },
    file: (name: string) => path.join(root, name),
    setVersion: (version: string) =>
      editJson<object>(path.join(root, 'package.json'), (it) => Object.assign(it, { version })),
    /** The variables that the last build was given to bake. */
    baked: () => JSON.parse(fs.readFileSync(path.join(root, 'out/main/index.js'), 'utf8')),
  }
}
