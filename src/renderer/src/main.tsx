/*
 * Starts the language before the first render, then mounts the application and its tooltip layer
 * if the page has a root element.
 */
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { App } from './App.tsx'
import { TooltipLayer } from './components/tooltip/TooltipLayer.tsx'
import { startLanguage } from './lib/browser/language.ts'
import './styles/index.css'

startLanguage(window.keloLocale)

const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <StrictMode>
      <App />
      <TooltipLayer />
    </StrictMode>,
  )
}
