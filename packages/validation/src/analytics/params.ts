import { MODEL_DOWNLOAD_FAILURE_REASONS } from '@kelo/shared-types'
import { z } from 'zod'
import { SHARE_ERROR_CODES, shareClientSchema } from '../requests/share.ts'
import { DURATION_BUCKETS, NOTES_COUNT_BUCKETS, RESULTS_BUCKETS } from './buckets.ts'
import type { AnalyticsEventName } from './names.ts'

export const ANALYTICS_MODEL_ID_REGEX = /^[A-Za-z0-9._/:-]{1,80}$/
export const NARRATION_PARAGRAPHS = ['1', '2', '3', '4', '5', '6', '7', '8', '9', '10'] as const
export const AGENT_SEARCH_ROUNDS = ['0', '1', '2', '3'] as const

const closed = z.strictObject
const flag = z.boolean()
const model = z.string().regex(ANALYTICS_MODEL_ID_REGEX)
const duration = z.enum(DURATION_BUCKETS)
const paragraph = z.enum(NARRATION_PARAGRAPHS)
const permission = z.enum(['mic', 'system_audio'])
const authFailureReason = z.enum(['invalid', 'network', 'generic', 'email_taken'])
const firstStepItem = z.enum(['demo', 'agent', 'record'])
const coachChain = z.enum([
  'demo',
  'agent',
  'record',
  'calendar',
  'support',
  'templates',
  'search',
  'import',
])
const coachStep = z.enum(['1', '2', '3'])
const coachOrigin = z.enum(['user', 'narration', 'auto'])
const agentScope = z.enum(['base', 'project', 'meeting'])
const emailCodeSurface = z.enum(['screen', 'modal'])

/**
 * The parameters of each event that has any. This is the privacy boundary of usage statistics: a
 * parameter is a flag, a value from a closed list or a model id, and never free text.
 */
export const CLIENT_EVENT_PARAMS = {
  app_start: closed({ is_first_launch: flag }),
  app_login_failed: closed({ reason: authFailureReason }),
  app_signup_failed: closed({ reason: authFailureReason }),
  guest_mode_started: closed({ source: z.enum(['login', 'session_restore']) }),
  welcome_choice: closed({ choice: z.enum(['sign_in', 'sign_up', 'guest']) }),
  email_code_shown: closed({ surface: emailCodeSurface }),
  email_code_closed: closed({ surface: emailCodeSurface, action: z.enum(['later', 'close']) }),

  onboarding_permission_result: closed({ perm: permission, result: z.enum(['granted', 'denied']) }),
  model_download_failed: closed({ reason: z.enum(MODEL_DOWNLOAD_FAILURE_REASONS) }),
  access_settings_opened: closed({ perm: permission }),
  recording_access_blocked: closed({
    source: z.enum(['window', 'tray']),
    missing: z.enum(['mic', 'system_audio', 'both']),
    stage: z.enum(['precheck', 'capture']),
  }),
  system_audio_access_unknown: closed({
    source: z.enum(['window', 'tray', 'settings', 'onboarding']),
    reason: z.enum(['threw', 'not_allowed', 'no_track']),
  }),

  recording_completed: closed({ duration_bucket: duration }),
  recording_abandoned: closed({ duration_bucket: duration }),
  transcription_completed: closed({ duration_bucket: duration }),
  transcription_failed: closed({
    error_code: z.enum(['no_audio', 'decode', 'asr', 'diarization', 'out_of_memory', 'other']),
  }),
  meeting_imported: closed({ kind: z.enum(['audio', 'note']) }),
  search_performed: closed({ results_bucket: z.enum(RESULTS_BUCKETS) }),

  recording_notes_saved: closed({
    count_bucket: z.enum(NOTES_COUNT_BUCKETS),
    has_types: flag,
    has_multiline: flag,
  }),
  notes_tab_opened: closed({ has_notes: flag }),
  notes_exported: closed({ kind: z.enum(['copy', 'download']) }),
  notes_edited: closed({ added: flag, removed: flag, merged: flag, retyped: flag }),
  summary_notes_switch_toggled: closed({ on: flag }),
  summary_generated: closed({
    result: z.enum(['ok', 'quota_exceeded', 'error']),
    with_notes: flag.optional(),
  }),

  agent_query_sent: closed({ model: model.optional() }),
  agent_query_failed: closed({
    error_code: z.enum([
      'quota_exceeded',
      'quota_insufficient',
      'stream_interrupted',
      'model_unavailable',
      'network',
      'server',
      'other',
    ]),
  }),
  agent_answer_received: closed({
    model: model.optional(),
    scope: agentScope,
    search_rounds: z.enum(AGENT_SEARCH_ROUNDS),
    streamed: flag,
  }),
  agent_turn_stopped: closed({ scope: agentScope, phase: z.enum(['searching', 'answering']) }),
  agent_model_selected: closed({ model }),
  demo_agent_prompt_used: closed({ prompt: z.enum(['about', 'summary', 'search']) }),

  first_steps_item_completed: closed({ item: firstStepItem }),
  first_steps_show_clicked: closed({ item: firstStepItem }),
  first_steps_item_marked: closed({ item: firstStepItem, manual: flag }),
  first_steps_item_unmarked: closed({ item: firstStepItem }),
  first_steps_link_opened: closed({ link: z.enum(['templates', 'search', 'import', 'calendar']) }),
  coach_step_shown: closed({ chain: coachChain, step: coachStep, origin: coachOrigin }),
  coach_step_closed: closed({
    chain: coachChain,
    step: coachStep,
    action: z.enum(['ok', 'skip', 'target_gone']),
  }),
  coach_chain_completed: closed({ chain: coachChain, origin: coachOrigin }),
  narration_paragraph_reached: closed({ paragraph }),
  narration_paused: closed({ paragraph }),
  narration_stopped: closed({ paragraph }),
  narration_gated: closed({ chain: coachChain }),
  playback_pill_used: closed({ action: z.enum(['pause', 'resume', 'open', 'stop']) }),

  share_opened: closed({ state: z.enum(['ready', 'guest', 'no_text', 'no_event']) }),
  share_draft_opened: closed({
    mail_service: shareClientSchema,
    content: z.enum(['summary', 'transcript', 'both']),
  }),
  share_prepare_failed: closed({
    mail_service: shareClientSchema,
    code: z.enum(SHARE_ERROR_CODES),
  }),
  share_done_action: closed({ action: z.enum(['copy_again', 'open_folder', 'copy_addresses']) }),
} satisfies Partial<Record<AnalyticsEventName, z.ZodObject>>

/** The params of each event that has them, by its name. */
export type AnalyticsEventParams = {
  [Name in keyof typeof CLIENT_EVENT_PARAMS]: z.output<(typeof CLIENT_EVENT_PARAMS)[Name]>
}

/** What follows the name in a track call: the event's params, or nothing. */
export type AnalyticsTrackArgs<Name extends AnalyticsEventName> =
  Name extends keyof AnalyticsEventParams ? [params: AnalyticsEventParams[Name]] : []

export type AnalyticsAgentScope = z.output<typeof agentScope>
export type AnalyticsCoachChain = z.output<typeof coachChain>
export type AnalyticsNarrationParagraph = z.output<typeof paragraph>
