// The gallery: every shared control in its states, outside the application. `npm run gallery`
// serves it; the address chooses what is shown: ?section=dialogs&theme=dark&lang=en

import '../../src/renderer/src/styles/index.css'
import './gallery.css'
import type { ComponentType } from 'react'
import { createRoot } from 'react-dom/client'
import { TooltipLayer } from '../../src/renderer/src/components/tooltip/TooltipLayer.tsx'
import { i18n } from '../../src/renderer/src/i18n/i18n.ts'
import { keepFocus } from '../../src/renderer/src/lib/browser/focusKeeper.ts'

/**
 * Without the eager option, Vite's glob gives a loader for each file instead of the loaded module,
 * so only the section picked below is fetched. The import option makes a loader resolve to the
 * `Section` export itself.
 */
const files = import.meta.glob<ComponentType>('./sections/*.tsx', { import: 'Section' })
/**
 * Keys are bare file names: './sections/dialogs.tsx' becomes 'dialogs'.
 */
const sections = new Map(
  Object.entries(files).map(([file, load]) => [file.replace(/^.*\/|\.tsx$/g, ''), load]),
)

const query = new URLSearchParams(location.search)
/**
 * The query is spread last, so it overrides the defaults, even with an empty value.
 */
const view = { section: 'foundations', theme: 'light', lang: 'ru', ...Object.fromEntries(query) }

/**
 * Each link carries the whole view with one value replaced, so choosing a theme keeps the section
 * and language.
 */
function Choice({ name, values }: { name: keyof typeof view; values: Iterable<string> }) {
  return [...values].map((value) => (
    <a
      key={value}
      href={`?${new URLSearchParams({ ...view, [name]: value })}`}
      aria-current={view[name] === value}
    >
      {value}
    </a>
  ))
}

/**
 * An unknown name yields undefined here and ends in the error below.
 */
const Section = await sections.get(view.section)?.()
const root = document.getElementById('root')
if (!Section || !root) throw new Error(`The gallery has no section "${view.section}"`)

document.documentElement.dataset.theme = view.theme
document.documentElement.lang = view.lang
// Awaited so that the first render already has the chosen language.
await i18n.changeLanguage(view.lang)

keepFocus()
createRoot(root).render(
  <>
    <nav className="gallery-nav">
      <Choice name="section" values={sections.keys()} />
      <span />
      <Choice name="theme" values={['light', 'dark']} />
      <Choice name="lang" values={['ru', 'en']} />
    </nav>
    <main className="gallery">
      <Section />
    </main>
    <TooltipLayer />
  </>,
)
