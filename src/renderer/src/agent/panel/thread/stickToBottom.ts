const STICK_TO_BOTTOM_THRESHOLD_PX = 40

/** Keeps a scroller at its bottom as it changes, but leaves alone a reader who has scrolled up. */
export function stickToBottom(scroller: HTMLElement) {
  let stuck = true
  let lastOffset = 0

  function follow(): void {
    if (!stuck) return
    scroller.scrollTop = scroller.scrollHeight
    lastOffset = scroller.scrollTop
  }

  // Growth fires no scroll event, so only the reader can unstick the view.
  function onScroll(): void {
    const { scrollTop, scrollHeight, clientHeight } = scroller
    if (scrollHeight - scrollTop - clientHeight <= STICK_TO_BOTTOM_THRESHOLD_PX) stuck = true
    else if (scrollTop < lastOffset) stuck = false
    lastOffset = scrollTop
  }

  const content = new MutationObserver(follow)
  content.observe(scroller, { childList: true, characterData: true, subtree: true })
  // The scroller itself changes size when the composer grows, and when the panel is shown again.
  const size = typeof ResizeObserver === 'undefined' ? undefined : new ResizeObserver(follow)
  size?.observe(scroller)
  scroller.addEventListener('scroll', onScroll)
  follow()

  return () => {
    content.disconnect()
    size?.disconnect()
    scroller.removeEventListener('scroll', onScroll)
  }
}
