/** The browser does not know Kelo's language, so a link to the website carries it. */
export function siteLink(pathOrUrl: string, lang: string): string {
  return `${pathOrUrl}${pathOrUrl.includes('?') ? '&' : '?'}lang=${encodeURIComponent(lang)}`
}
