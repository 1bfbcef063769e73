import { BareRefusal, Refusal } from './pipelineStep.ts'

/** The values of all `names`. An empty one counts as missing, and `advice` follows the refusal. */
export function requireEnv<Name extends string>(
  env: NodeJS.ProcessEnv,
  names: readonly Name[],
  ...advice: string[]
): Record<Name, string> {
  const missing = names.filter((name) => !env[name])
  if (missing.length > 0) {
    throw new Refusal(`missing required env vars: ${missing.join(', ')}`, ...advice)
  }
  // Each name has just been seen to hold a text.
  return Object.fromEntries(names.map((name) => [name, env[name]])) as Record<Name, string>
}

/** Checks those of `names` that are set. It prints what it refuses, so give it no secret. */
export function requireHttps(env: NodeJS.ProcessEnv, ...names: string[]): void {
  for (const name of names) {
    const value = env[name]
    if (value && !value.startsWith('https://')) {
      throw new BareRefusal(`${name} must start with https:// (got: ${value})`)
    }
  }
}
