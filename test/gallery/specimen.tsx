import type { ReactNode } from 'react'
import { currentLocale } from '../../src/renderer/src/i18n/i18n.ts'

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
