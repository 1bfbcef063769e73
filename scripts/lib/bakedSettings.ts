import manifest from '../../package.json' with { type: 'json' }

/** The environment variables that a build bakes in, each with the value that it has when unset. */
export const BAKED_SETTINGS = {
  KELO_API_BASE_URL: '',
  KELO_MODELS_BASE_URL: '',
  KELO_UPDATE_PUBLIC_KEY: '',
  KELO_UPDATE_PUBLIC_KEY_NEXT: '',
  KELO_SITE_BASE_URL: 'https://kelo.example.com',
  KELO_SUPPORT_EMAIL: 'support@example.com',
  KELO_PARTNERSHIP_URL: 'https://partners.example.com/kelo',
}

/** The bundler's replacements: `__NAME__` for each setting, and the version. */
export function bakedConstants(env: NodeJS.ProcessEnv): Record<string, string> {
  const settings = Object.entries(BAKED_SETTINGS).map(([name, unset]) => [
    `__${name}__`,
    JSON.stringify(env[name] || unset),
  ])
  return { __APP_VERSION__: JSON.stringify(manifest.version), ...Object.fromEntries(settings) }
}
