/*
 * Shows an announcement as a strip and as a card, both fed from one set of texts. The strip really
 * goes through its closing, while the card stays in place and only reports that it was closed. The
 * card's picture index is held here and handed back to it on each change.
 */
import { AnnouncementCard, AnnouncementStrip } from '@kelo/ui'
import { useState } from 'react'
import { report } from '../report.ts'
import { Specimen, sample } from '../specimen.tsx'

const PICTURE = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 520 220">
  <rect width="520" height="220" fill="#8b9277"/><circle cx="260" cy="220" r="130" fill="#c9a24b"/>
</svg>`
/**
 * The SVG is percent-encoded because a raw `#` in its fill colours would start a URL fragment. The
 * second entry is no valid image, so paging to it shows the card with a picture that fails to
 * load.
 */
const IMAGES = [`data:image/svg+xml,${encodeURIComponent(PICTURE)}`, 'data:image/png;base64,broken']
/**
 * Joined to the card's body after a line break, to show what the card does with text that looks
 * like markup.
 */
const MARKUP = '<script>alert(1)</script> [link](javascript:alert(1))'

export function Section() {
  const [index, setIndex] = useState(0)
  // Closing sets 'exiting', which keeps the strip mounted for its exit; only onExitComplete sets
  // 'gone' and removes it.
  const [strip, setStrip] = useState<'shown' | 'exiting' | 'gone'>('shown')
  const texts = {
    title: sample(
      'Календарь теперь связывает записи с событиями',
      'The calendar now links recordings to events',
    ),
    body: sample(
      'Подключите календарь, и запись сама получит название и участников встречи.',
      'Connect a calendar, and a recording takes its title and attendees from the event.',
    ),
    closeLabel: sample('Закрыть', 'Close'),
    actionLabel: sample('Подключить', 'Connect'),
    // Strip and card share this handler, so a report of 'action' does not tell which one was used.
    onAction: () => report('action'),
  }
  return (
    <>
      <Specimen title="Strip" column>
        {strip !== 'gone' && (
          <AnnouncementStrip
            {...texts}
            exiting={strip === 'exiting'}
            onClose={() => setStrip('exiting')}
            onExitComplete={() => setStrip('gone')}
          />
        )}
      </Specimen>
      <Specimen title="Card">
        <div className="card">
          <AnnouncementCard
            {...texts}
            body={`${texts.body}\n${MARKUP}`}
            eyebrow={sample('Новое', 'New')}
            imageSrc={IMAGES[index]}
            imageCount={IMAGES.length}
            imageIndex={index}
            labels={{
              previousImage: 'Previous',
              nextImage: 'Next',
              image: (n, count) => `${n} of ${count}`,
            }}
            onImageIndexChange={setIndex}
            onClose={() => report('close')}
          />
        </div>
      </Specimen>
    </>
  )
}
