/** What went wrong, below the control that it is about. Screen readers say it at once. */
export function ErrorLine({ text }: { text: string | false | null | undefined }) {
  if (!text) return null
  return (
    <p className="set-hint set-hint--error" role="alert">
      {text}
    </p>
  )
}
