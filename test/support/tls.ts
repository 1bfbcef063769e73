import {
  generateKeyPairSync,
  type KeyObject,
  randomBytes,
  sign,
  X509Certificate,
} from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import tls from 'node:tls'
import { cachedFolder } from './cachedFolder.ts'

const HOST_NAMES = [
  'localhost',
  ...['example.com', 'example.org', 'example.net'].flatMap((domain) => [domain, `*.${domain}`]),
]
const ADDRESSES = [Buffer.from([127, 0, 0, 1]), Buffer.from('1'.padStart(32, '0'), 'hex')]

export interface TestTls {
  /** The server's key and certificate, as `https.createServer` takes them. */
  key: string
  cert: string
  /** The same two as files, for servers that are other programs. */
  keyFile: string
  certFile: string
  /** The authority that signed the certificate. */
  ca: string
  caFile: string
  /** Makes a Node child process trust the authority. */
  env: { NODE_EXTRA_CA_CERTS: string }
}

/**
 * One certificate for the loopback addresses and the example domains, made on first use and shared
 * by all test processes. The authority's own key is never stored, so it can sign nothing else.
 */
export function testTls(): TestTls {
  const folder = cachedFolder('tls', [import.meta.filename], writeCertificates)
  const keyFile = path.join(folder, 'key.pem')
  const certFile = path.join(folder, 'cert.pem')
  const caFile = path.join(folder, 'ca.pem')
  return {
    key: fs.readFileSync(keyFile, 'utf8'),
    cert: fs.readFileSync(certFile, 'utf8'),
    ca: fs.readFileSync(caFile, 'utf8'),
    keyFile,
    certFile,
    caFile,
    env: { NODE_EXTRA_CA_CERTS: caFile },
  }
}

/** Makes `https` and `fetch` in this process trust the test authority from now on. */
export function trustTestCa(): void {
  const { ca } = testTls()
  const trusted = tls.getCACertificates('default')
  const isTrusted = trusted.some((pem) => pem.trim() === ca.trim())
  if (!isTrusted) tls.setDefaultCACertificates([...trusted, ca])
}

// Node reads certificates but cannot issue them, and not every system has OpenSSL's command, so the
// two are encoded here (RFC 5280).

function der(tag: number, ...parts: Buffer[]): Buffer {
  const body = Buffer.concat(parts)
  const size = body.length
  const length = size < 0x80 ? [size] : size < 0x100 ? [0x81, size] : [0x82, size >> 8, size & 0xff]
  return Buffer.concat([Buffer.from([tag, ...length]), body])
}

const sequence = (...parts: Buffer[]) => der(0x30, ...parts)
const oid = (hex: string) => der(0x06, Buffer.from(hex, 'hex'))
const time = (tag: number, text: string) => der(tag, Buffer.from(text))
const commonName = (name: string) =>
  sequence(der(0x31, sequence(oid('550403'), der(0x0c, Buffer.from(name)))))
const extension = (id: string, value: Buffer) => sequence(oid(id), der(0x04, value))

const AUTHORITY_NAME = 'Kelo test authority'
const VERSION_3 = der(0xa0, der(0x02, Buffer.from([2])))
const ECDSA_WITH_SHA256 = sequence(oid('2a8648ce3d040302'))
const VALIDITY = sequence(time(0x17, '200101000000Z'), time(0x18, '21000101000000Z'))
const IS_AUTHORITY = extension('551d13', sequence(der(0x01, Buffer.from([0xff]))))
const ALTERNATIVE_NAMES = extension(
  '551d11',
  sequence(
    ...HOST_NAMES.map((name) => der(0x82, Buffer.from(name))),
    ...ADDRESSES.map((address) => der(0x87, address)),
  ),
)

function certificate(subject: string, key: KeyObject, purpose: Buffer, signer: KeyObject): string {
  const serial = der(0x02, Buffer.from([1]), randomBytes(8))
  const body = sequence(
    VERSION_3,
    serial,
    ECDSA_WITH_SHA256,
    commonName(AUTHORITY_NAME),
    VALIDITY,
    commonName(subject),
    key.export({ type: 'spki', format: 'der' }),
    der(0xa3, sequence(purpose)),
  )
  const signature = der(0x03, Buffer.from([0]), sign('sha256', body, signer))
  return new X509Certificate(sequence(body, ECDSA_WITH_SHA256, signature)).toString()
}

function writeCertificates(folder: string): void {
  const authority = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const server = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const files = {
    'ca.pem': certificate(AUTHORITY_NAME, authority.publicKey, IS_AUTHORITY, authority.privateKey),
    'cert.pem': certificate('localhost', server.publicKey, ALTERNATIVE_NAMES, authority.privateKey),
    'key.pem': server.privateKey.export({ type: 'pkcs8', format: 'pem' }),
  }
  for (const [name, pem] of Object.entries(files)) fs.writeFileSync(path.join(folder, name), pem)
}
