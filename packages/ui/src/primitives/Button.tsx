import type { ComponentProps } from 'react'
import { classNames } from '../classNames.ts'
import { BUSY_BUTTON } from './busyButton.ts'

interface ButtonProps
  extends Pick<
    ComponentProps<'button'>,
    'children' | 'disabled' | 'onClick' | 'type' | 'aria-label'
  > {
  variant?: 'primary' | 'secondary'
  size?: 'default' | 'small'
  fullWidth?: boolean
  busy?: boolean
  busyText?: string
}

export function Button({
  variant = 'primary',
  size = 'default',
  fullWidth = true,
  disabled = false,
  busy = false,
  busyText,
  type = 'button',
  onClick,
  children,
  'aria-label': label,
}: ButtonProps) {
  return (
    <button
      type={type}
      className={classNames('btn', variant === 'primary' && 'primary', size === 'small' && 'sm')}
      style={{ width: fullWidth ? '100%' : 'auto' }}
      disabled={disabled}
      aria-label={label}
      onClick={onClick}
      {...(busy && BUSY_BUTTON)}
    >
      {busy ? (busyText ?? children) : children}
    </button>
  )
}
