// Readers for the update manifest. They rely on the packager's fixed layout and are no YAML parser.

import { installerExtension, type ReleasePlatform } from './releaseTarget.ts'

/** The value of an unindented `key:` line. */
export function topLevelValue(yml: string, key: 'version' | 'url'): string | undefined {
  return new RegExp(`^${key}:(.*)$`, 'm').exec(yml)?.[1]?.trim() || undefined
}

export function extractYamlVersion(yml: string): string {
  const version = topLevelValue(yml, 'version')
  if (!version) throw new Error('extractYamlVersion: no `version:` field found in manifest')
  return version
}

/** Each name becomes a local path and a storage key, so none may lead to another folder. */
export function extractYamlFileNames(yml: string, manifestFile: string): string[] {
  const names = [...yml.matchAll(/^[ \t]*- *url:(.*)$/gm)].map(([, value = '']) => value.trim())
  if (names.length === 0) throw new Error(`${manifestFile} lists no files under \`files:\``)

  const unsafe = names.find((name) => name === '' || name === '..' || /[/\\]/.test(name))
  if (unsafe !== undefined)
    throw new Error(`${manifestFile} lists an unsafe file name: "${unsafe}"`)
  return names
}

export function installerAmong(names: string[], platform: ReleasePlatform): string | undefined {
  return names.find((name) => name.endsWith(installerExtension(platform)))
}
