/*
 * Connects the channels for the agent, its conversations, summaries and templates to the API. Most
 * payloads pass a schema first, and the operation gets what the schema returns. A streamed
 * question is the exception in its reply: the handler returns the round's id, and the text follows
 * through push.
 */
import * as schemas from '@kelo/validation'
import type { KeloApi } from '../../../shared/api/index.ts'
import type { PushFn } from '../../../shared/channels/index.ts'
import { parsed, type SomeHandlers } from '../handlers.ts'
import { startAgentRound } from './agentStream.ts'

export function agentHandlers(api: KeloApi, push: PushFn) {
  // Conversation and template ids are checked with meetingIdSchema too, so a change to that schema
  // reaches them as well. A limit that is not a number is dropped, not refused: "20" lists as if
  // no limit had been given.
  return {
    'kelo:getModels': () => api.getModels(),
    'kelo:askAgent': parsed(schemas.agentRequestSchema, (request) => api.askAgent(request)),
    'kelo:askAgentStream': parsed(schemas.agentRequestSchema, (request) =>
      startAgentRound(api, push, request),
    ),
    'kelo:cancelAgentStream': parsed(schemas.meetingIdSchema, (id) => api.cancelAgentStream(id)),

    'kelo:listAgentConversations': (limit) =>
      api.listAgentConversations(typeof limit === 'number' ? limit : undefined),
    'kelo:getAgentConversation': parsed(schemas.meetingIdSchema, (id) =>
      api.getAgentConversation(id),
    ),
    'kelo:createAgentConversation': (payload) => {
      const request = schemas.createAgentConversationSchema.safeParse(payload)
      // The message is fixed, so the schema's own findings do not travel with the error.
      if (!request.success) throw new Error('Kelo IPC: invalid createAgentConversation payload')
      return api.createAgentConversation(request.data)
    },
    'kelo:appendAgentMessage': parsed(schemas.appendAgentMessageSchema, (request) =>
      api.appendAgentMessage(request),
    ),
    'kelo:renameAgentConversation': parsed(schemas.renameAgentConversationSchema, ({ id, title }) =>
      api.renameAgentConversation(id, title),
    ),
    'kelo:deleteAgentConversation': parsed(schemas.meetingIdSchema, (id) =>
      api.deleteAgentConversation(id),
    ),

    'kelo:generateSummary': parsed(schemas.generateSummarySchema, (request) =>
      api.generateSummary(request),
    ),
    'kelo:listTemplates': () => api.listTemplates(),
    'kelo:createTemplate': parsed(schemas.templateCreateSchema, (request) =>
      api.createTemplate(request),
    ),
    'kelo:updateTemplate': parsed(schemas.updateTemplateSchema, ({ id, patch }) =>
      api.updateTemplate(id, patch),
    ),
    'kelo:deleteTemplate': parsed(schemas.meetingIdSchema, (id) => api.deleteTemplate(id)),
  } satisfies SomeHandlers
}
