import type { Ref } from 'react'
import { classNames } from '../../classNames.ts'
import { useMounted } from '../useMounted.ts'
import {
  mountTranscript,
  type TranscriptEditorHandle,
  type TranscriptOptions,
} from './mountTranscript.ts'

interface TranscriptEditorProps extends TranscriptOptions {
  revealTurns?: boolean | undefined
  ref?: Ref<TranscriptEditorHandle> | undefined
}

function Transcript({ revealTurns, ref, ...options }: TranscriptEditorProps) {
  const { host } = useMounted(mountTranscript, options, ref)
  return (
    <div
      ref={host}
      className={classNames(
        'transcript-doc',
        `tr-${options.variant}`,
        revealTurns && 'reveal-turns',
      )}
    />
  )
}

/** The transcript of one meeting. Give it the meeting's id as its `key`: it saves as it goes away. */
export function TranscriptEditor(props: TranscriptEditorProps) {
  return <Transcript key={props.variant} {...props} />
}
