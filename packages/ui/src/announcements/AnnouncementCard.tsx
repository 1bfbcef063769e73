/*
 * Renders an announcement as an article with a close button, an optional image, an optional
 * carousel and one action button. The outer component keeps the only state, the image source that
 * last failed, and hands the inner one either a usable source or null. The image index belongs to
 * the owner: the arrow keys and the carousel just report the wanted index through
 * onImageIndexChange, and the picture turns once new props come in.
 */
import { type KeyboardEvent, type ReactEventHandler, type ReactNode, useState } from 'react'
import { classNames } from '../classNames.ts'
import { Button } from '../primitives/Button.tsx'
import { CloseButton } from '../primitives/CloseButton.tsx'
import { Carousel, type CarouselLabels, neighbourImage } from './Carousel.tsx'

interface ContentProps {
  title: string
  body: string
  eyebrow?: string
  titleId?: string
  bodyId?: string
  imageSrc?: string | null
  imageAlt?: string
  imageCount?: number
  imageIndex?: number
  onImageIndexChange?: (index: number) => void
  /**
   * Without labels the carousel is not drawn, even with several images and a handler. The arrow
   * keys need no labels and go on working.
   */
  labels?: CarouselLabels
  onImageError?: ReactEventHandler<HTMLImageElement>
}

function AnnouncementCardContent({
  title,
  body,
  eyebrow,
  titleId,
  bodyId,
  imageSrc,
  imageAlt = '',
  imageCount = 0,
  imageIndex = 0,
  onImageIndexChange,
  labels,
  onImageError,
  children,
}: ContentProps & { children?: ReactNode }) {
  return (
    <div className="kelo-announcement-content">
      {imageSrc && (
        <img
          className="kelo-announcement-photo"
          src={imageSrc}
          alt={imageAlt}
          onError={onImageError}
        />
      )}
      {imageCount > 1 && onImageIndexChange && labels && (
        <Carousel
          index={imageIndex}
          count={imageCount}
          labels={labels}
          onChange={onImageIndexChange}
        />
      )}
      <div className="kelo-announcement-text">
        {eyebrow && <div className="kelo-announcement-eyebrow eyebrow">{eyebrow}</div>}
        <h2 id={titleId}>{title}</h2>
        <p id={bodyId}>{body}</p>
        {children}
      </div>
    </div>
  )
}

interface AnnouncementCardProps extends ContentProps {
  closeLabel: string
  actionLabel: string
  onClose: () => void
  onAction: () => void
}

/** An announcement for a dialog. A broken image never hides it: the texts stay. */
export function AnnouncementCard(props: AnnouncementCardProps) {
  const { closeLabel, actionLabel, onClose, onAction, ...content } = props
  const { imageSrc, imageCount = 0, imageIndex = 0, onImageIndexChange, onImageError } = content
  // Holds the failed source instead of a flag, so that a different imageSrc is tried at once, with
  // nothing to reset.
  const [failedSrc, setFailedSrc] = useState<string | null>()
  const photo = imageSrc === failedSrc ? null : imageSrc

  // Key presses bubble up to the article, so the arrows work while the focus is on a button inside
  // the card.
  function turnImage(event: KeyboardEvent) {
    if (imageCount < 2 || !onImageIndexChange) return
    if (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight') return
    // Comes after both guards, so that other keys, and arrows on a card with a single image, keep
    // their default action.
    event.preventDefault()
    // Turning wraps round: with 3 images, ArrowLeft at index 0 asks for index 2.
    onImageIndexChange(neighbourImage(imageIndex, imageCount, event.key === 'ArrowLeft' ? -1 : 1))
  }

  return (
    <article
      className={classNames(
        'kelo-announcement-card',
        !photo && 'kelo-announcement-card--without-photo',
        !photo && imageCount > 1 && 'kelo-announcement-card--missing-photo',
      )}
      onKeyDown={turnImage}
    >
      <CloseButton
        className={classNames('kelo-announcement-close', photo && 'kelo-announcement-close--photo')}
        aria-label={closeLabel}
        onClick={() => onClose()}
      />
      <AnnouncementCardContent
        {...content}
        imageSrc={photo}
        onImageError={(event) => {
          // The next render then gets a null photo, which removes the image and switches the card
          // to its class without a photo.
          setFailedSrc(imageSrc)
          onImageError?.(event)
        }}
      >
        <Button fullWidth={false} onClick={() => onAction()}>
          {actionLabel}
        </Button>
      </AnnouncementCardContent>
    </article>
  )
}
