import fs from 'node:fs'
import path from 'node:path'
import { errorMessage } from '../../shared/errors.ts'
import { requireFfmpeg, runFfmpeg, SPEECH_FORMAT_ARGS } from './ffmpeg.ts'

/** Where the decoded audio of an import waits to become a meeting. */
export function importsTempDir(systemTempDir: string): string {
  return path.join(systemTempDir, 'kelo-imports')
}

const NO_AUDIO_STREAM = /does not contain any stream|Output file does not contain/i

interface DecodeRequest {
  ffmpegPath: string | undefined
  source: string
  /** Its folder must exist. The file exists afterwards only if the decode succeeded. */
  output: string
  signal?: AbortSignal
}

/** FFmpeg would take anything else for a protocol such as "http:", or wait on a pipe for ever. */
async function assertLocalFile(source: string): Promise<void> {
  if (path.isAbsolute(source) && (await fs.promises.stat(source)).isFile()) return
  throw new Error('The media to import must be an absolute path to a regular file')
}

/** Converts the sound of an audio or video file into a WAV that the speech workers read. */
export async function decodeMediaToWav(request: DecodeRequest): Promise<void> {
  const { source, output, signal } = request
  const ffmpeg = requireFfmpeg(request.ffmpegPath)
  await assertLocalFile(source)

  const args = ['-i', source, '-vn', ...SPEECH_FORMAT_ARGS, '-c:a', 'pcm_s16le', '-y', output]
  try {
    await runFfmpeg(ffmpeg, args, signal)
  } catch (error) {
    await fs.promises.rm(output, { force: true })
    if (!NO_AUDIO_STREAM.test(errorMessage(error))) throw error
    throw new Error('В файле нет звуковой дорожки', { cause: error })
  }
}
