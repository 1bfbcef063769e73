import type { WavTracks } from '@kelo/shared-types'
import type { CaptureSource, StopDetails } from '@kelo/validation'
import { pushAgentAnswers } from '../../services/mock/agentPushes.ts'
import { createWebDemo } from '../../services/mock/webDemo.ts'
import type { AccountBridge, AgentStreamPushes, KeloApi } from '../../shared/api/index.ts'
import { type CaptureHandle, createRendererCapture } from './audio/capture.ts'

/** The main process's operations, and those of the capture, which runs in the page. */
export interface KeloBridge extends KeloApi {
  startCapture(source: CaptureSource): Promise<CaptureHandle>
  stopCapture(details?: StopDetails): Promise<WavTracks>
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

interface Host {
  kelo: KeloBridge
  agentPushes: AgentStreamPushes | undefined
}

function webDemo(): Host {
  const { api, account } = createWebDemo()
  window.keloAccount ??= account
  const { askAgentStream, pushes } = pushAgentAnswers(api)
  return {
    kelo: { ...api, askAgentStream, pauseCapture: async () => {}, resumeCapture: async () => {} },
    agentPushes: pushes,
  }
}

/** Fixed by the build. Where it is false, the bundler leaves the demo out. */
declare const __KELO_WEB_MOCK__: boolean

function resolveKelo(): Host {
  if (window.kelo) return { kelo: withRecorder(window.kelo), agentPushes: window.keloCapture }
  if (__KELO_WEB_MOCK__) return webDemo()
  throw new Error('Kelo bridge unavailable: preload did not expose window.kelo')
}

/** The page's one way to the operations of the main process, and to the agent's answers. */
export const { kelo, agentPushes } = resolveKelo()

/** Call it inside asynchronous code, so that a missing bridge arrives as a rejection. */
export function accountBridge(): AccountBridge {
  if (!window.keloAccount) throw new Error('Kelo: account bridge unavailable')
  return window.keloAccount
}
