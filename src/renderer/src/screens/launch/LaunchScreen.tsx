import { type AnimationEvent, useLayoutEffect, useRef, useState } from 'react'
import { registerModal } from '../../components/overlay/modalStack.ts'
import { useAppActions } from '../../state/useApp.ts'
import './launchScreen.css'

const BARS = Array.from({ length: 11 }, (_, index) => index)

const isFade = (event: AnimationEvent) => event.animationName === 'launch-fade'

/** The intro. Its stylesheet alone keeps the time, so nothing can drift from what the user sees. */
export function LaunchScreen() {
  const { markIntroDone } = useAppActions()
  const layer = useRef<HTMLDivElement>(null)
  const [finished, setFinished] = useState(false)

  // Whatever waits for the user's dialogs to close waits for the intro too.
  useLayoutEffect(() => {
    if (layer.current && !finished) return registerModal(layer.current)
  }, [finished])

  return (
    <div
      ref={layer}
      className="launch"
      aria-hidden
      onAnimationStart={(event) => isFade(event) && markIntroDone()}
      onAnimationEnd={(event) => isFade(event) && setFinished(true)}
    >
      <div className="launch-stage">
        <div className="launch-wave">
          {BARS.map((bar) => (
            <span key={bar} />
          ))}
        </div>
        <svg className="launch-mark" viewBox="0 0 44 40" aria-hidden>
          <path className="launch-arch" pathLength={1} d="M9 36V20a13 13 0 0 1 26 0v16" />
          <path className="launch-foot" pathLength={1} d="M9 36h10" />
        </svg>
      </div>
    </div>
  )
}
