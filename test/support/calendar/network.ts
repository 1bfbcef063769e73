import https from 'node:https'
import type { LookupFunction } from 'node:net'
import { rootCertificates } from 'node:tls'
import type { Network } from '../../../src/main/shell/shell.ts'
import { testTls } from '../tls.ts'

/** Resolves into a private network. */
export const PRIVATE_HOST = 'private.example.com'
/** Has a certificate that no trusted authority signed. */
export const UNTRUSTED_HOST = 'untrusted.example.com'

const PUBLIC_ADDRESS = '93.184.216.34'
const EXAMPLE_HOST = /(^|\.)example\.(com|org|net)$/

/** Asks the client's own resolver, and goes to this machine wherever that would have gone. */
function toLoopback(guarded?: LookupFunction): LookupFunction {
  return (host, options, answer) =>
    guarded?.(host, options, (error) => {
      if (error) answer(error, [])
      else if (options.all) answer(null, [{ address: '127.0.0.1', family: 4 }])
      else answer(null, '127.0.0.1', 4)
    })
}

/**
 * An internet in which the example domains are public hosts and no other name exists. Their ports
 * are this machine's, so a local server is reached with the address policy and TLS left as they are.
 */
export const testNetwork: Network = {
  async lookup(host) {
    if (!EXAMPLE_HOST.test(host)) throw new Error(`getaddrinfo ENOTFOUND ${host}`)
    return [{ address: host === PRIVATE_HOST ? '10.0.0.5' : PUBLIC_ADDRESS, family: 4 }]
  },

  request(options, onResponse) {
    const ca = options.host === UNTRUSTED_HOST ? rootCertificates.slice(0, 1) : testTls().ca
    return https.request({ ...options, ca, lookup: toLoopback(options.lookup) }, onResponse)
  },
}
