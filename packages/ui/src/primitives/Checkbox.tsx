import type { ComponentProps } from 'react'
import { classNames } from '../classNames.ts'

export function Checkbox({ className, ...attributes }: Omit<ComponentProps<'input'>, 'type'>) {
  return (
    <input {...attributes} type="checkbox" className={classNames('kelo-checkbox', className)} />
  )
}
