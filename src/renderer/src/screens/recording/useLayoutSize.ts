import { useLayoutEffect, useRef, useState } from 'react'
import type { Size } from './layout.ts'

/**
 * Follows an element's size from before its first paint; while it is hidden, the last size stands.
 * It is the border box: the two layouts have different insets, and would flip on a content box.
 */
export function useLayoutSize(initial: Size) {
  const ref = useRef<HTMLDivElement>(null)
  const [size, setSize] = useState(initial)

  useLayoutEffect(() => {
    const element = ref.current
    if (!element) return
    const measure = () => {
      const { width, height } = element.getBoundingClientRect()
      if (width > 0) setSize({ width, height })
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element, { box: 'border-box' })
    return () => observer.disconnect()
  }, [])

  return [ref, size] as const
}
