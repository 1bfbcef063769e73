import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { startLanguage } from './i18n/language.ts'
import './styles/index.css'

startLanguage(window.keloLocale)

const root = document.getElementById('root')
if (root) createRoot(root).render(<StrictMode />)
