import type { CSSProperties } from 'react'
import { ICONS, type IconName } from './icons.ts'

interface IconProps {
  name: IconName
  size: number
  stroke?: number
  color?: string
  style?: CSSProperties
}

/** A decorative glyph: the control around it carries the accessible name. */
export function Icon({ name, size, stroke = 1.75, color, style }: IconProps) {
  const Glyph = ICONS[name]
  return <Glyph aria-hidden size={size} strokeWidth={stroke} style={{ color, ...style }} />
}
