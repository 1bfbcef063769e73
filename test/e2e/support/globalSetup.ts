/*
 * Brings a stale build up to date before the tests run.
 */
import { buildIfStale } from '../../../scripts/lib/build.ts'

export default function globalSetup(): void {
  buildIfStale()
}
