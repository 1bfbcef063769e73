import { type Ref, type RefObject, useImperativeHandle, useLayoutEffect, useRef } from 'react'

interface Mounted {
  /** What the component's `ref` is given. */
  handle?: unknown
  update(): void
  unmount(): void
}

/**
 * Keeps an editor inside the `host` element for as long as the component lives. The editor reads
 * the options of the latest render, and is unmounted while its element is still in the page.
 */
export function useMounted<Options, Editor extends Mounted>(
  mount: (host: HTMLElement, options: () => Options) => Editor,
  options: Options,
  ref?: Ref<Editor['handle'] | null>,
): { host: RefObject<HTMLDivElement | null>; editor: RefObject<Editor | null> } {
  const host = useRef<HTMLDivElement>(null)
  const editor = useRef<Editor>(null)
  const latest = useRef(options)

  useLayoutEffect(() => {
    latest.current = options
  })
  useLayoutEffect(() => {
    if (!host.current) return
    editor.current = mount(host.current, () => latest.current)
    return editor.current.unmount
  }, [mount])
  useLayoutEffect(() => editor.current?.update())
  useImperativeHandle(ref, () => editor.current?.handle ?? null, [])

  return { host, editor }
}
