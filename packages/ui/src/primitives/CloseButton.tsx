import type { ComponentProps } from 'react'
import { classNames } from '../classNames.ts'
import { Icon } from '../icons/Icon.tsx'

interface CloseButtonProps extends Omit<ComponentProps<'button'>, 'type' | 'children'> {
  iconSize?: number
}

export function CloseButton({ className, iconSize = 16, ...attributes }: CloseButtonProps) {
  return (
    <button {...attributes} type="button" className={classNames('kelo-close', className)}>
      <Icon name="x" size={iconSize} />
    </button>
  )
}
