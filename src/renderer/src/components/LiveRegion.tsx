import { speech } from '../lib/speech.ts'
import { useSelection } from '../lib/useSelection.ts'

/** The one place from which screen readers hear what has happened on any screen. */
export function LiveRegion() {
  const sentences = useSelection(speech, (state) => state.sentences)
  return (
    <div className="sr-only" aria-live="polite">
      {sentences.map(({ id, text }) => (
        <p key={id}>{text}</p>
      ))}
    </div>
  )
}
