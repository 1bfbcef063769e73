/*
 * Shows a strip with a title, a text, an optional action and a close button, and plays its exit
 * once `exiting` is set. The layout effect hands the element to fadeOut, whose returned function
 * serves as the effect's cleanup, so clearing `exiting` or unmounting takes the exit back. The
 * strip does not remove itself: it reports the end through onExitComplete, and the owner stops
 * rendering it.
 */
import { type FocusEventHandler, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { classNames } from '../classNames.ts'
import { Button } from '../primitives/Button.tsx'
import { CloseButton } from '../primitives/CloseButton.tsx'

interface AnnouncementStripProps {
  title: string
  body: string
  closeLabel: string
  onClose: () => void
  actionLabel?: string
  onAction?: () => void
  onFocus?: FocusEventHandler
  className?: string
  /** The strip is being dismissed: it fades out and takes no input. */
  exiting?: boolean
  onExitComplete?: () => void
}

const EXIT_CLASS = 'kelo-announcement-strip--exiting'
/**
 * Compared with the names of the running animations. If the stylesheet starts none of this name,
 * the exit counts as complete at once.
 */
const EXIT_ANIMATION = 'kelo-announcement-strip-out'
const EXIT_OPACITY = '--kelo-strip-exit-opacity'

/**
 * Fades the strip out from the opacity it has reached, which may be midway through its fade-in;
 * that has to be read before the class goes on. Returns the function that takes the exit back.
 */
function fadeOut(strip: HTMLElement, onGone: () => void): () => void {
  strip.style.setProperty(EXIT_OPACITY, getComputedStyle(strip).opacity)
  strip.inert = true
  strip.classList.add(EXIT_CLASS)

  // Taking the class away can cancel the animation, which rejects `finished`. This flag keeps that
  // late settling from reporting an exit that was taken back.
  let pending = true
  const settle = () => pending && onGone()
  const animation = strip
    .getAnimations?.()
    .find((running) => 'animationName' in running && running.animationName === EXIT_ANIMATION)
  // A cancelled animation settles the exit too, so the owner is not left waiting for an end that
  // cannot come.
  if (animation) animation.finished.then(settle, settle)
  else settle()

  return () => {
    pending = false
    strip.inert = false
    strip.classList.remove(EXIT_CLASS)
    strip.style.removeProperty(EXIT_OPACITY)
  }
}

export function AnnouncementStrip({
  title,
  body,
  closeLabel,
  onClose,
  actionLabel,
  onAction,
  onFocus,
  className,
  exiting = false,
  onExitComplete,
}: AnnouncementStripProps) {
  const strip = useRef<HTMLElement>(null)
  // Reads the newest onExitComplete when the exit ends, so a new callback on a later render does
  // not restart the fade.
  const gone = useEffectEvent(() => onExitComplete?.())
  useLayoutEffect(() => {
    if (exiting && strip.current) return fadeOut(strip.current, () => gone())
  }, [exiting])

  return (
    <aside
      ref={strip}
      className={classNames('kelo-announcement-strip', className)}
      aria-label={title}
      aria-hidden={exiting || undefined}
      onFocus={onFocus}
    >
      <div className="kelo-announcement-strip-copy">
        <strong>{title}</strong>
        <span>{body}</span>
      </div>
      {actionLabel && (
        <Button
          variant="secondary"
          size="small"
          fullWidth={false}
          disabled={exiting}
          onClick={() => onAction?.()}
        >
          {actionLabel}
        </Button>
      )}
      <CloseButton
        className="kelo-announcement-strip-close"
        aria-label={closeLabel}
        disabled={exiting}
        onClick={() => onClose()}
      />
    </aside>
  )
}
