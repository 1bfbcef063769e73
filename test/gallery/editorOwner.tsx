import { type ReactNode, useRef, useState } from 'react'
import { report } from './report.ts'

declare global {
  interface Window {
    /** What a test wants the section's meetings to hold, in place of the samples. */
    gallerySeed?: unknown
  }
}

interface Meetings<Content> {
  first: Content
  second: Content
  /** What another writer stores in the shown meeting. */
  incoming: Content
}

/** Acts as a notification or the tray does: without taking the focus from the editor. */
export function Outside({ onClick, children }: { onClick(): void; children: ReactNode }) {
  return (
    <button
      type="button"
      className="btn sm"
      onMouseDown={(event) => event.preventDefault()}
      onClick={onClick}
    >
      {children}
    </button>
  )
}

/** A store of two meetings with the controls that make trouble for an editor. */
export function useOwner<Content>(samples: Meetings<Content>) {
  // The seed is written by a test for this very section.
  const seed = window.gallerySeed as Partial<Meetings<Content>> | undefined
  const [meetings, setMeetings] = useState({ ...samples, ...seed })
  const [id, setId] = useState<'first' | 'second'>('first')
  const [failing, setFailing] = useState(false)
  const [revision, setRevision] = useState(0)
  const latestRevision = useRef(revision)
  const store = (content: Content) => setMeetings((all) => ({ ...all, [id]: content }))

  function replace() {
    latestRevision.current += 1
    setRevision(latestRevision.current)
    store(meetings.incoming)
  }

  return {
    key: `${id} ${revision}`,
    content: meetings[id],
    isCurrent: () => latestRevision.current === revision,

    async save(content: Content) {
      report(`save ${id}`, content)
      if (!failing) store(content)
      return !failing
    },

    controls: (
      <div className="specimen-row">
        <Outside onClick={() => setId(id === 'first' ? 'second' : 'first')}>Other meeting</Outside>
        <Outside onClick={() => store(meetings.incoming)}>Send new content</Outside>
        <Outside onClick={replace}>Replace</Outside>
        <Outside onClick={() => setFailing(!failing)}>
          {failing ? 'Mend saves' : 'Fail saves'}
        </Outside>
      </div>
    ),
  }
}
