import dns from 'node:dns/promises'
import https from 'node:https'
import type { Network } from './shell.ts'

/** Both hosts use Node's own resolver and client, which let the caller judge each address. */
export const systemNetwork: Network = {
  lookup: (host) => dns.lookup(host, { all: true, order: 'verbatim' }),
  request: (options, onResponse) => https.request(options, onResponse),
}
