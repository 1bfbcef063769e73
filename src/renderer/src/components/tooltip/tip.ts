/** The attributes that give an element a hint; `TooltipLayer` shows it. */
export interface TipProps {
  'data-tip'?: string
  'data-tip-kbd'?: string
  'data-tip-clip'?: string
  'data-tip-side'?: 'right'
  'aria-label'?: string
  'aria-description'?: string
}

/** Without a text, none of these functions gives any attribute. */
type TipText = string | null | undefined

export function tip(text: TipText, { kbd, side }: { kbd?: string; side?: 'right' } = {}): TipProps {
  if (!text) return {}
  return {
    'data-tip': text,
    ...(kbd && { 'data-tip-kbd': kbd }),
    ...(side && { 'data-tip-side': side }),
  }
}

/** For a control without visible text: the hint is also its accessible name. */
export function tipLabel(text: TipText): TipProps {
  return text ? { ...tip(text), 'aria-label': text } : {}
}

/** Why a control is unavailable: the hint is also its accessible description. */
export function tipReason(text: TipText): TipProps {
  return text ? { ...tip(text), 'aria-description': text } : {}
}

/** The full text, shown only while the element cuts it short. */
export function tipIfClipped(text: TipText): TipProps {
  return text ? { ...tip(text), 'data-tip-clip': '' } : {}
}
