import { AnnouncementCard } from '@kelo/ui'
import type { AnnouncementPublication } from '@kelo/validation'
import { useLayoutEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Modal } from '../components/modal/Modal.tsx'
import type { AnnouncementLifecycle } from './lifecycle.ts'
import { textsOf } from './publication.ts'

const TITLE_ID = 'announcement-title'
const BODY_ID = 'announcement-body'

interface CardDialogProps {
  card: AnnouncementPublication
  lifecycle: Pick<AnnouncementLifecycle, 'close' | 'confirmShown' | 'loadImage'>
  onAction: () => void
}

/** One showing of one card; the next one gets a key of its own. */
export function CardDialog({ card, lifecycle, onAction }: CardDialogProps) {
  const { t, i18n } = useTranslation('common')
  const [imageIndex, setImageIndex] = useState(0)
  const [images, setImages] = useState<Record<number, string>>({})

  useLayoutEffect(() => {
    lifecycle.confirmShown()
    for (const [index, { id }] of card.assets.entries()) {
      lifecycle.loadImage(card.campaignId, id, (image) =>
        setImages((loaded) => ({ ...loaded, [index]: image })),
      )
    }
  }, [card, lifecycle])

  const { action } = card.content
  const close = () => void lifecycle.close(card)
  const imageLabel = (index: number, count: number) => t('announcements.image', { index, count })

  return (
    <Modal
      automatic
      className="announcement-card"
      labelledBy={TITLE_ID}
      describedBy={BODY_ID}
      onClose={close}
    >
      <AnnouncementCard
        {...textsOf(card, i18n.language)}
        titleId={TITLE_ID}
        bodyId={BODY_ID}
        imageSrc={images[imageIndex]}
        imageAlt={imageLabel(imageIndex + 1, card.assets.length)}
        imageCount={card.assets.length}
        imageIndex={imageIndex}
        onImageIndexChange={setImageIndex}
        labels={{
          previousImage: t('announcements.previous'),
          nextImage: t('announcements.next'),
          image: imageLabel,
        }}
        closeLabel={t('announcements.close')}
        onClose={close}
        actionLabel={action?.label ?? t('announcements.acknowledge')}
        onAction={action ? onAction : close}
      />
    </Modal>
  )
}
