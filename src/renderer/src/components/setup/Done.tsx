import { Icon } from '@kelo/ui'
import './done.css'

/** Stands in place of a row's button once there is nothing left to do. */
export function Done({ children }: { children: string }) {
  return (
    <span className="setup-done">
      <Icon name="check" size={15} />
      {children}
    </span>
  )
}
