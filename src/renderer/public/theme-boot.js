// Runs before the first paint, so that a light-theme launch never shows the dark page. It is a
// file of its own because the content-security policy forbids inline scripts.
try {
  const mode = localStorage.getItem('kelo.theme')
  const isLight =
    mode === 'light' || (mode === 'system' && !matchMedia('(prefers-color-scheme: dark)').matches)
  document.documentElement.dataset.theme = isLight ? 'light' : 'dark'
} catch {
  // Without storage the page's own dark theme stands.
}
