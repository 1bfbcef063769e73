import type { CaptureSource } from '@kelo/validation'
import { createWebDemo } from '../../services/mock/webDemo.ts'
import type { AccountBridge, KeloApi } from '../../shared/api/index.ts'
import { type CaptureHandle, createRendererCapture } from './audio/capture.ts'

/** Capture runs in the page, which so has a little more to offer than the main process. */
export interface KeloBridge extends KeloApi {
  startCapture(source: CaptureSource): Promise<CaptureHandle>
  pauseCapture(): Promise<void>
  resumeCapture(): Promise<void>
}

function withRecorder(api: KeloApi): KeloBridge {
  const capture = createRendererCapture()
  return {
    ...api,
    startCapture: capture.start,
    stopCapture: capture.stop,
    pauseCapture: async () => capture.pause(),
    resumeCapture: async () => capture.resume(),
    async cancelRecording() {
      capture.cancel()
      await api.cancelRecording()
    },
  }
}

function webDemo(): KeloBridge {
  const { api, account } = createWebDemo()
  window.keloAccount ??= account
  return { ...api, pauseCapture: async () => {}, resumeCapture: async () => {} }
}

/** Fixed by the build. Where it is false, the bundler leaves the demo out. */
declare const __KELO_WEB_MOCK__: boolean

function resolveKelo(): KeloBridge {
  if (window.kelo) return withRecorder(window.kelo)
  if (__KELO_WEB_MOCK__) return webDemo()
  throw new Error('Kelo bridge unavailable: preload did not expose window.kelo')
}

/** The page's one way to the operations of the main process. */
export const kelo = resolveKelo()

/** Call it inside asynchronous code, so that a missing bridge arrives as a rejection. */
export function accountBridge(): AccountBridge {
  if (!window.keloAccount) throw new Error('Kelo: account bridge unavailable')
  return window.keloAccount
}
