// The bundler defines this. It is missing where Node runs the sources as they are.
declare const __KELO_SITE_BASE_URL__: string | undefined

/** The product website of this build: an https origin without a trailing slash. */
export const PROD_WEB_BASE_URL: string =
  typeof __KELO_SITE_BASE_URL__ === 'string' ? __KELO_SITE_BASE_URL__ : 'https://kelo.example.com'
