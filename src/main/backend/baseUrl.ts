export const DEVELOPMENT_PORT = 3001

/** The cloud service's address: the environment's, else the build's, else a developer's own. */
export function resolveBaseUrl(fromEnvironment?: string, fromBuild?: string): string {
  return fromEnvironment || fromBuild || `http://127.0.0.1:${DEVELOPMENT_PORT}`
}
