import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import fs from 'node:fs'
import http from 'node:http'
import os from 'node:os'
import path from 'node:path'
import { generateUpdateKeys } from '../../../scripts/feed/updateSignature.ts'
import { ROOT } from '../../../scripts/lib/project.ts'
import type { SignedUpdatePayload } from '../../../src/main/updater/signature.ts'
import { listenOnLoopback } from '../listen.ts'

type UpdateKeys = ReturnType<typeof generateUpdateKeys>

export interface Release {
  version: string
  installer?: Buffer
  /** The feed's own keys unless given. Null publishes no signature. */
  signedBy?: UpdateKeys | null
  /** What the signature really covers, where that is not this release. */
  signedFor?: Partial<Pick<Release, 'version' | 'installer'>>
}

const PREFIX = '/releases/win-x64'
const GENUINE_INSTALLER = Buffer.alloc(256 * 1024, 'a genuine installer')

export const installerName = (version: string) => `Kelo-${version}-x64-setup.exe`

function payloadOf({ version, installer = GENUINE_INSTALLER }: Release): SignedUpdatePayload {
  const sha512 = createHash('sha512').update(installer).digest('base64')
  return { version, filename: installerName(version), sha512 }
}

/** The manifest as the packager writes it. */
export function manifestOf({ version, filename, sha512 }: SignedUpdatePayload): string {
  return `version: ${version}
files:
  - url: ${filename}
    sha512: ${sha512}
path: ${filename}
sha512: ${sha512}
`
}

function runSigningStep({ version, filename, sha512 }: SignedUpdatePayload, keys: UpdateKeys) {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'kelo-sign-'))
  const output = path.join(folder, 'output')
  try {
    const script = path.join(ROOT, 'scripts/release/sign-update.ts')
    execFileSync(process.execPath, [script, version, filename, sha512], {
      env: {
        KELO_UPDATE_SIGNING_KEY: keys.privateKey,
        KELO_UPDATE_PUBLIC_KEY: keys.publicKey,
        GITHUB_OUTPUT: output,
      },
    })
    return fs.readFileSync(output, 'utf8').replace('signature=', '').trim()
  } finally {
    fs.rmSync(folder, { recursive: true })
  }
}

/** The Windows update feed, over plain HTTP on loopback. It starts with no release. */
export async function startUpdateFeed() {
  const keys = generateUpdateKeys()
  const files = new Map<string, Buffer>()
  const requests: string[] = []
  const headers: http.IncomingHttpHeaders[] = []
  const stalled = new Set<string>()

  const server = http.createServer((request, response) => {
    const { pathname } = new URL(request.url ?? '', 'http://feed')
    const name = decodeURIComponent(pathname.replace(`${PREFIX}/`, ''))
    const body = files.get(name)
    requests.push(name)
    headers.push(request.headers)
    if (!body) response.writeHead(404).end()
    else if (stalled.delete(name)) {
      response.writeHead(200, { 'content-length': body.length }).write(body.subarray(0, 64))
    } else response.writeHead(200, { 'content-length': body.length }).end(body)
  })
  const port = await listenOnLoopback(server)

  return {
    url: `http://127.0.0.1:${port}${PREFIX}`,
    keys,
    /** By name, for a test to change. */
    files,
    /** The names that were asked for, oldest first. */
    requests,
    /** Those of each request. */
    headers,

    /** Replaces what the feed offers. The manifest always matches the installer. */
    publish(release: Release): void {
      const { signedBy = keys, installer = GENUINE_INSTALLER } = release
      const payload = payloadOf(release)
      files.clear()
      files.set('latest.yml', Buffer.from(manifestOf(payload)))
      files.set(payload.filename, installer)
      if (!signedBy) return
      const signed = payloadOf(
        release.signedFor ? { version: release.version, ...release.signedFor } : release,
      )
      files.set(`${payload.filename}.sig`, Buffer.from(runSigningStep(signed, signedBy)))
    },

    /** The next answer with this file begins and never ends. */
    stallOnce: (name: string) => void stalled.add(name),

    async close(): Promise<void> {
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}

export type UpdateFeed = Awaited<ReturnType<typeof startUpdateFeed>>
