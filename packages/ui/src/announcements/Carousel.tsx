/*
 * Draws a previous button, one dot per image and a next button. It holds no state: a press reports
 * the wanted index through onChange, and the owner passes the new index back in. Indexes count
 * from 0, while the label of a dot gets its position from 1.
 */
import { Icon } from '../icons/Icon.tsx'

export interface CarouselLabels {
  previousImage: string
  nextImage: string
  /** `position` counts from 1. */
  image: (position: number, count: number) => string
}

interface CarouselProps {
  index: number
  count: number
  labels: CarouselLabels
  onChange: (index: number) => void
}

/**
 * Adding `count` first keeps the remainder from turning negative: of 3 images, index 0 with step
 * -1 gives 2 % 3 = 2, and index 2 with step 1 gives 6 % 3 = 0.
 */
export function neighbourImage(index: number, count: number, step: -1 | 1): number {
  return (index + count + step) % count
}

export function Carousel({ index, count, labels, onChange }: CarouselProps) {
  const images = Array.from({ length: count }, (_, image) => image)
  return (
    <div className="kelo-announcement-carousel">
      <button
        type="button"
        aria-label={labels.previousImage}
        onClick={() => onChange(neighbourImage(index, count, -1))}
      >
        <Icon name="chevronRight" size={16} stroke={1.7} style={{ rotate: '180deg' }} />
      </button>
      <div className="kelo-announcement-dots">
        {images.map((image) => (
          <button
            key={image}
            type="button"
            aria-label={labels.image(image + 1, count)}
            aria-pressed={image === index}
            onClick={() => onChange(image)}
          />
        ))}
      </div>
      <button
        type="button"
        aria-label={labels.nextImage}
        onClick={() => onChange(neighbourImage(index, count, 1))}
      >
        <Icon name="chevronRight" size={16} stroke={1.7} />
      </button>
    </div>
  )
}
