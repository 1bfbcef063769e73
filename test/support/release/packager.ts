// Stands in for electron-builder, whose macOS and Windows targets need those systems. It packs the
// working directory's bundles into a real archive, and lays out ./dist around it.

import { hash } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import { createPackage } from '@electron/asar'
import { writeFiles } from './binaries.ts'

/**
 * This path and those below are relative, so the script has to start in the root of the checkout.
 */
const { version } = JSON.parse(fs.readFileSync('package.json', 'utf8'))
const MAC = {
  manifest: 'latest-mac.yml',
  resources: 'dist/mac-arm64/Кело.app/Contents/Resources',
  artifacts: [`Кело-${version}-arm64-mac.zip`, `Кело-${version}-arm64.dmg`],
}
const WINDOWS = {
  manifest: 'latest.yml',
  resources: 'dist/win-unpacked/resources',
  artifacts: [`Kelo-${version}-x64-setup.exe`],
}
const { manifest, resources, artifacts } = process.argv.includes('--win') ? WINDOWS : MAC

// Only the chosen target's resources are cleared, so what was laid out for the other system stays
// in `dist`.
fs.rmSync(resources, { recursive: true, force: true })
fs.rmSync('dist/app', { recursive: true, force: true })
// The extra `out` level puts the bundle at `out/main/index.js` inside the archive.
fs.cpSync('out', 'dist/app/out', { recursive: true })
await createPackage('dist/app', path.join(resources, 'app.asar'))

const NATIVE = [
  'sherpa-onnx-win-x64',
  'sqlite-vec-windows-x64',
  'ffmpeg-static',
  'better-sqlite3/prebuilds/win32-x64.node',
  'onnxruntime-node/bin',
]
// Packages that the checkout lacks are skipped without an error. The rest keep their
// `node_modules/` path beside the archive.
for (const item of NATIVE.map((name) => `node_modules/${name}`).filter(fs.existsSync)) {
  fs.cpSync(item, path.join(resources, 'app.asar.unpacked', item), { recursive: true })
}
writeFiles(resources, {
  'app-update.yml': `provider: generic\nurl: ${process.env.KELO_UPDATE_FEED_URL}\n`,
  'demo/demo-intro.wav': 'narration',
})

/**
 * The manifest's checksums and the artifacts written below both come from this text, so they
 * agree.
 */
const contentOf = (name: string) => `the bytes of ${name}`
const entries = artifacts.map(
  (name) => `  - url: ${name}\n    sha512: ${hash('sha512', contentOf(name), 'base64')}\n`,
)
writeFiles('dist', {
  ...Object.fromEntries(artifacts.map((name) => [name, contentOf(name)])),
  [`${artifacts[0]}.blockmap`]: 'blocks',
  [manifest]: `version: ${version}\nfiles:\n${entries.join('')}`,
})
