import type { ReactNode } from 'react'
import { currentLocale } from '../../src/renderer/src/i18n/i18n.ts'
import type { StoredState } from '../../src/renderer/src/state/appState.ts'
import { createAppStore } from '../../src/renderer/src/state/appStore.ts'
import type { AppCore } from '../../src/renderer/src/state/createApp.ts'

interface SpecimenProps {
  /** Also the name of the region, by which a test finds the specimen. */
  title: string
  /** Stacks the content instead of setting it in a wrapping row. */
  column?: boolean
  children: ReactNode
}

export function Specimen({ title, column = false, children }: SpecimenProps) {
  return (
    <section className="specimen" aria-label={title}>
      <div className="eyebrow">{title}</div>
      <div className={column ? 'specimen-column' : 'specimen-row'}>{children}</div>
    </section>
  )
}

/** A sample text in the language that the gallery is shown in. */
export function sample(ru: string, en: string): string {
  return currentLocale() === 'ru' ? ru : en
}

/** For a control that reads the application's state, and needs no more of it. */
export function appWith(state: Partial<StoredState>): AppCore {
  const store = createAppStore()
  store.set(state)
  return { store } as AppCore
}
