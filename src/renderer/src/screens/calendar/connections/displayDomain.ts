const IPV4 = /^\d{1,3}(\.\d{1,3}){3}$/
const TWO_LEVEL_SUFFIXES = new Set([
  'co.uk',
  'org.uk',
  'com.au',
  'co.jp',
  'com.br',
  'com.tr',
  'co.in',
  'com.cn',
])

/** A host as people know it, without its subdomains. For display only. */
export function displayDomain(storedHost: string): string {
  const host = storedHost.trim().toLowerCase()
  if (host.includes(':') || IPV4.test(host)) return host
  const labels = host.split('.').filter(Boolean)
  const lastTwo = labels.slice(-2).join('.')
  return TWO_LEVEL_SUFFIXES.has(lastTwo) ? labels.slice(-3).join('.') : lastTwo
}
