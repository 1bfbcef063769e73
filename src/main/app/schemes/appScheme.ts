/*
 * Answers requests for the UI with files from one folder. The address's path is decoded, joined to
 * the folder and checked against it before anything is read. The file's extension then sets the
 * content type, and whether a policy goes with it.
 */
import fs from 'node:fs/promises'
import path from 'node:path'
import type { SchemeHandler } from '../../shell/shell.ts'
import { isInsideRoot } from '../../util/isInsideRoot.ts'

export const APP_SCHEME = 'app'
/** A page loaded from files has an opaque origin, which a policy's 'self' never matches. */
export const RENDERER_HOST = `${APP_SCHEME}://kelo`

/**
 * Audio comes from a scheme of its own, which 'self' does not cover, so media-src has to name it.
 */
const RENDERER_CSP =
  "default-src 'self'; script-src 'self'; style-src 'self' 'unsafe-inline'; font-src 'self'; img-src 'self' data:; media-src 'self' kelo-audio:; connect-src 'self'"

const MIME: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.woff2': 'font/woff2',
  '.woff': 'font/woff',
  '.png': 'image/png',
  '.map': 'application/json',
}

function headersFor(file: string): Record<string, string> {
  const extension = path.extname(file).toLowerCase()
  return {
    'Content-Type': MIME[extension] ?? 'application/octet-stream',
    ...(extension === '.html' && { 'Content-Security-Policy': RENDERER_CSP }),
  }
}

/** Serves the built UI, and nothing outside its folder. */
export function createAppSchemeHandler(uiFolder: string): SchemeHandler {
  return async (request) => {
    const { pathname } = new URL(request.url)
    // Decoding comes before the check, so "/..%2Fsecret" is already a step upwards when
    // isInsideRoot sees it.
    const file = path.join(
      uiFolder,
      decodeURIComponent(pathname === '/' ? '/index.html' : pathname),
    )
    if (!isInsideRoot(uiFolder, file)) return new Response('Forbidden', { status: 403 })

    // A folder fails to read just as a missing file does, and both give 404.
    return fs.readFile(file).then(
      (bytes) => new Response(bytes, { headers: headersFor(file) }),
      () => new Response('Not found', { status: 404 }),
    )
  }
}
