import { BlockList, isIP } from 'node:net'

const V4_RANGES: [string, number][] = [
  ['0.0.0.0', 8], // this network
  ['10.0.0.0', 8], // private
  ['100.64.0.0', 10], // carrier-grade NAT
  ['127.0.0.0', 8], // loopback
  ['169.254.0.0', 16], // link-local, where clouds serve instance metadata
  ['172.16.0.0', 12], // private
  ['192.0.0.0', 24], // protocol assignments
  ['192.0.2.0', 24], // documentation
  ['192.88.99.0', 24], // 6to4 relays
  ['192.168.0.0', 16], // private
  ['198.18.0.0', 15], // benchmarking
  ['198.51.100.0', 24], // documentation
  ['203.0.113.0', 24], // documentation
  ['224.0.0.0', 4], // multicast
  ['240.0.0.0', 4], // reserved, and broadcast
]

const V6_RANGES: [string, number][] = [
  ['::', 96], // unspecified, loopback and IPv4-compatible
  ['64:ff9b::', 96], // NAT64
  ['64:ff9b:1::', 48], // local NAT64
  ['100::', 64], // discard
  ['2001::', 23], // protocol assignments, and Teredo
  ['2001:db8::', 32], // documentation
  ['2002::', 16], // 6to4
  ['fc00::', 7], // unique local
  ['fe80::', 10], // link-local
  ['fec0::', 10], // site-local
  ['ff00::', 8], // multicast
]

// A BlockList judges an IPv4-mapped IPv6 address by its IPv4 rules.
const BLOCKED = new BlockList()
for (const [network, bits] of V4_RANGES) BLOCKED.addSubnet(network, bits, 'ipv4')
for (const [network, bits] of V6_RANGES) BLOCKED.addSubnet(network, bits, 'ipv6')

export function withoutBrackets(host: string): string {
  return host.replace(/^\[|\]$/g, '')
}

/** Whether an IP address lies outside the public internet. What cannot be read counts as blocked. */
export function isBlockedAddress(text: string): boolean {
  const address = withoutBrackets(text.trim())
  const family = isIP(address)
  if (family === 0 || address.includes('%')) return true
  return BLOCKED.check(address, family === 4 ? 'ipv4' : 'ipv6')
}
