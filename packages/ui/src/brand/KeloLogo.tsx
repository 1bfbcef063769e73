import darkLogo from './logo-dark.svg?inline'
import lightLogo from './logo-light.svg?inline'

/** Holds the images of both themes, so that the stylesheet alone follows a theme change. */
export function KeloLogo({ size = 28 }: { size?: number }) {
  return (
    <span className="kelo-logo" style={{ width: size, height: size }} aria-hidden>
      <img className="kelo-logo-img light" src={lightLogo} alt="" draggable={false} />
      <img className="kelo-logo-img dark" src={darkLogo} alt="" draggable={false} />
    </span>
  )
}
