import { type DragEvent, useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { onWindow, teardownOf } from '../lib/teardown.ts'
import { useAppActions } from '../state/useApp.ts'

/** Makes an element take dropped files. Left to its default, a drop would replace the page. */
export function useFileDrop() {
  const { handleDroppedFile } = useAppActions()
  // Every element that the pointer crosses fires its own enter and leave.
  const [dragDepth, setDragDepth] = useState(0)

  useEffect(() => {
    const reset = () => setDragDepth(0)
    return teardownOf(onWindow('dragend', reset), onWindow('drop', reset))
  }, [])

  const dropHandlers = {
    onDragEnter(event: DragEvent) {
      event.preventDefault()
      setDragDepth((depth) => depth + 1)
    },
    onDragOver: (event: DragEvent) => event.preventDefault(),
    onDragLeave(event: DragEvent) {
      event.preventDefault()
      setDragDepth((depth) => Math.max(0, depth - 1))
    },
    onDrop(event: DragEvent) {
      event.preventDefault()
      setDragDepth(0)
      const file = event.dataTransfer.files[0]
      const path = file && window.keloCapture?.getPathForFile(file)
      if (path) handleDroppedFile(path, file.name)
    },
  }

  return { dragActive: dragDepth > 0, dropHandlers }
}

export function DropOverlay() {
  const { t } = useTranslation('importAndModels')

  return (
    <div className="drop-overlay" aria-hidden="true">
      <span className="drop-overlay-label">{t('dropOverlay.title')}</span>
    </div>
  )
}
