import type {
  MeResponse,
  ModelDescriptor,
  ResendVerificationKind,
  Template,
} from '@kelo/shared-types'
import type {
  AgentReply,
  AgentRequest,
  AnalyticsEnvelope,
  AnnouncementAssetDescriptor,
  AnnouncementFeed,
  PasswordChangeRequest,
  TemplateCreateRequest,
  TemplateUpdateRequest,
} from '@kelo/validation'
import { z } from 'zod'
import { createGeneration } from '../../shared/generation.ts'
import type { AnalyticsSendResult } from '../analytics/analyticsClient.ts'
import { streamAgentReply } from './agentStream.ts'
import { postAnalytics } from './analyticsIntake.ts'
import { fetchFeed, fetchImage, sendDismissal } from './announcements.ts'
import { agentReplySchema, meSchema, modelSchema, templateSchema } from './answers.ts'
import { type Authorization, createAuthorization } from './authorization.ts'
import { parseTokens } from './authTokens.ts'
import { ACCOUNT_CHANGED_MESSAGE } from './errors.ts'
import { revoke } from './refresh.ts'
import { type RestoreOutcome, restoreSession } from './restore.ts'
import { assertEpoch, createSession, type SessionDeps } from './session.ts'
import { checked, createTransport, parse, type TransportDeps } from './transport.ts'

/** How long a sign-in waits to show the account as well. */
const FIRST_LOOK_MS = 8000

interface BackendClientDeps extends TransportDeps, SessionDeps {
  /** The service refused the session in ordinary use. A sign-out or a restore does not call it. */
  onLoggedOut: () => void
}

/** The one client of the cloud service. `docs/backend.md` says what the service must answer. */
export class BackendClient {
  readonly #parts
  readonly #authed: Authorization['authed']
  readonly #signIns = createGeneration()

  constructor(deps: BackendClientDeps) {
    const { tokenStore, onLoggedOut } = deps
    const transport = createTransport(deps)
    const session = createSession(deps)
    const authorization = createAuthorization({ transport, session, tokenStore, onLoggedOut })
    this.#parts = { transport, session, tokenStore, authorization }
    this.#authed = authorization.authed
  }

  currentAccessToken(): string | null {
    return this.#parts.session.accessToken()
  }

  /** Known without the network: before the first answer it is the stored session's. */
  currentUserId(): string | null {
    return this.#parts.session.userId()
  }

  /** Whether a session is live or stored. The service is not asked. */
  hasSession(): boolean {
    return this.#parts.session.exists()
  }

  /** Null: signed in, but the service has not shown the account yet. So with `register`. */
  login(email: string, password: string, deviceHash?: string): Promise<MeResponse | null> {
    return this.#signIn('/auth/login', { email, password, deviceHash })
  }

  register(
    email: string,
    password: string,
    tosConsent: boolean,
    deviceHash?: string,
  ): Promise<MeResponse | null> {
    return this.#signIn('/auth/register', { email, password, tosConsent, deviceHash })
  }

  /** Whatever the service still answers to a sign-in or a registration, nobody is signed in by it. */
  cancelSignIn(): void {
    this.#signIns.next()
  }

  restore(timeoutMs?: number): Promise<RestoreOutcome> {
    return restoreSession(this.#parts, timeoutMs)
  }

  /** Never rejects, and does not wait for the service: the session ends on this device. */
  async logout(): Promise<void> {
    const { transport, session, tokenStore } = this.#parts
    const epoch = session.epoch()
    const stored = await tokenStore.load()
    // That session ended during the read, and a later one is not this call's to end.
    if (!epoch()) return

    const token = session.accessToken()
    session.end()
    if (stored.status !== 'ok') return
    revoke(transport, { token, refreshToken: stored.token }).catch(() => {})
  }

  getMe(): Promise<MeResponse> {
    return this.#ask(meSchema, 'GET', '/me')
  }

  updateProfile(name: string): Promise<MeResponse> {
    return this.#ask(meSchema, 'PATCH', '/me/profile', { body: { name } })
  }

  async changePassword(request: PasswordChangeRequest): Promise<void> {
    await this.#authed('POST', '/auth/password/change', { body: request })
  }

  async deleteAccount(): Promise<void> {
    const { session } = this.#parts
    const epoch = session.epoch()
    await this.#authed('DELETE', '/auth/account')
    assertEpoch(epoch)
    session.end()
  }

  /** Goes without a token, like a sign-in: the service guards it by address. */
  async resendVerification(email: string, kind?: ResendVerificationKind): Promise<void> {
    const body = { email, kind }
    await parse(await this.#parts.transport.rawFetch('POST', '/auth/email/resend', { body }))
  }

  async verifyEmailCode(code: string): Promise<void> {
    await this.#authed('POST', '/auth/email/verify-code', { body: { code } })
  }

  /** Records the consent to cloud processing that the user has just given. */
  async consent(source: 'dialog'): Promise<void> {
    await this.#authed('POST', '/consent', { body: { type: 'cloud_llm', source } })
  }

  /** Accepts the current version of the personal-data terms. */
  async reacceptPdnConsent(): Promise<void> {
    await this.#authed('POST', '/consent/pdn/reaccept', { body: { source: 'dialog' } })
  }

  /** The whole reply at once, as summaries use it. A cancelled call rejects. */
  agent(request: AgentRequest, signal?: AbortSignal): Promise<AgentReply> {
    return this.#ask(agentReplySchema, 'POST', '/agent', { body: request, signal })
  }

  /** The reply piece by piece. A cancelled call resolves as "aborted". */
  agentStream(
    request: AgentRequest,
    onDelta: (text: string) => void,
    signal?: AbortSignal,
  ): Promise<AgentReply> {
    return streamAgentReply(this.#parts, { request, onDelta, signal })
  }

  getModels(): Promise<ModelDescriptor[]> {
    return this.#ask(z.array(modelSchema), 'GET', '/models')
  }

  listTemplates(): Promise<Template[]> {
    return this.#ask(z.array(templateSchema), 'GET', '/templates')
  }

  createTemplate(request: TemplateCreateRequest): Promise<Template> {
    return this.#ask(templateSchema, 'POST', '/templates', { body: request })
  }

  async updateTemplate(id: string, request: TemplateUpdateRequest): Promise<void> {
    await this.#authed('PATCH', templatePath(id), { body: request })
  }

  async deleteTemplate(id: string): Promise<void> {
    await this.#authed('DELETE', templatePath(id))
  }

  getAnnouncements(): Promise<AnnouncementFeed> {
    return fetchFeed(this.#parts)
  }

  getAnnouncementImage(asset: AnnouncementAssetDescriptor): Promise<string> {
    return fetchImage(this.#parts, asset)
  }

  dismissAnnouncement(campaignId: string): Promise<void> {
    return sendDismissal(this.#parts, campaignId)
  }

  sendAnalytics(body: AnalyticsEnvelope, token: string | null): Promise<AnalyticsSendResult> {
    return postAnalytics(this.#parts.transport, body, token)
  }

  async #ask<T>(schema: z.ZodType<T>, ...request: Parameters<Authorization['authed']>): Promise<T> {
    return checked(schema, await this.#authed(...request))
  }

  async #signIn(path: string, body: object): Promise<MeResponse | null> {
    const { transport, session } = this.#parts
    const isWanted = this.#signIns.next()
    const tokens = await parseTokens(await transport.rawFetch('POST', path, { body }))

    const signal = AbortSignal.timeout(FIRST_LOOK_MS)
    const look = async () =>
      checked(
        meSchema,
        await parse(await transport.rawFetch('GET', '/me', { token: tokens.token, signal })),
      )
    // The sign-in has succeeded, whatever becomes of this first look at the account.
    const account = isWanted()
      ? await look()
          .catch(look)
          .catch(() => null)
      : null

    if (!isWanted()) {
      revoke(transport, tokens).catch(() => {})
      throw new Error(ACCOUNT_CHANGED_MESSAGE)
    }
    session.begin(tokens)
    return account
  }
}

function templatePath(id: string): string {
  return `/templates/${encodeURIComponent(id)}`
}
