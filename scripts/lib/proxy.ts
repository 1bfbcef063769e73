import http from 'node:http'
import { errorMessage } from '../../src/shared/errors.ts'

/** Takes this process, but no other, through the proxy that the environment names. */
export function connectThroughProxy(): void {
  try {
    // Node has it since 24.14.
    http.setGlobalProxyFromEnv?.()
  } catch (error) {
    console.warn(`Kelo: going without the proxy, whose address is no URL: ${errorMessage(error)}`)
  }
}
