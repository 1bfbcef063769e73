/*
 * Finds the checkout's folders from this module's own location, whatever the working directory.
 */
import path from 'node:path'

export const ROOT = path.resolve(import.meta.dirname, '../..')
export const OUT_DIR = path.join(ROOT, 'out')
export const DIST_DIR = path.join(ROOT, 'dist')
export const BUILD_DIR = path.join(ROOT, 'build')
