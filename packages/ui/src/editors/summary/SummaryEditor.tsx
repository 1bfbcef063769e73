import { useMounted } from '../useMounted.ts'
import { mountSummaryEditor, mountSummaryViewer, type SummaryOptions } from './mountSummary.ts'

interface SummaryEditorProps extends SummaryOptions {
  /** False gives a read-only viewer, which shows every new value at once. */
  editable?: boolean | undefined
}

/** Markdown, edited in place. Give an editor its meeting's id as its `key`: it saves as it goes away. */
export function SummaryEditor({ editable = true, ...options }: SummaryEditorProps) {
  const { host } = useMounted(editable ? mountSummaryEditor : mountSummaryViewer, options)
  return <div ref={host} className="md summary-editor" />
}
