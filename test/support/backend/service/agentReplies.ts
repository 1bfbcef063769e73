import { type AgentCitation, SEARCH_TOOL_NAME } from '@kelo/shared-types'
import type { AgentBudgetNote, AgentRequest } from '@kelo/validation'
import { type Reply, reply } from '../http.ts'
import type { Account } from './accounts.ts'
import { findTemplate } from './templates.ts'

const CITED_FRAGMENTS = 3

/** An object is sent as one event. A text is sent as it is, well-formed or not. */
export type Frame = object | string

interface Answer {
  /** A list gives the deltas of a stream one by one. */
  answer: string | string[]
  citation?: AgentCitation[]
  budgetNote?: AgentBudgetNote
  mentionedNames?: string[]
  speakerNames?: Record<string, string>
}

/** How one round ends: with an answer, with searches for the client to run, or with an error. */
export type ScriptedReply = Answer | { search: string[] } | { error: string }

/** What the agent says when no test has scripted it: a fixed function of the request. */
export function defaultReply(request: AgentRequest, account: Account): Answer {
  if (request.mode === 'summary') {
    const { name } = findTemplate(account, request.templateId)
    const lines = request.transcript.split('\n').filter((line) => line.trim() !== '')
    const notes = request.notes?.map(({ text }) => text) ?? []
    const sections = [section(name, lines.slice(0, 3)), section('Заметки', notes)]
    return { answer: sections.filter(Boolean).join('\n\n') }
  }

  const cited = request.fragments?.slice(0, CITED_FRAGMENTS) ?? []
  return {
    answer: ['Ответ ', 'на вопрос ', `«${request.query}».`],
    citation: cited.map(({ meetingId, title, tc, kind }) => ({ meetingId, title, tc, kind })),
  }
}

function section(heading: string, items: string[]): string {
  if (items.length === 0) return ''
  return `## ${heading}\n\n${items.map((item) => `- ${item}`).join('\n')}`
}

export function asWholeReply(scripted: ScriptedReply): Reply {
  if ('error' in scripted) return reply(502, { code: scripted.error })
  if ('search' in scripted) return reply(200, { kind: 'toolCalls', calls: toolCalls(scripted) })
  const { answer, citation = [], ...rest } = scripted
  return reply(200, { kind: 'answer', a: [answer].flat().join(''), citation, ...rest })
}

export function asFrames(scripted: ScriptedReply): Frame[] {
  if ('error' in scripted) return [scripted]
  if ('search' in scripted) return [{ toolCalls: toolCalls(scripted) }]
  const { answer, citation = [], budgetNote } = scripted
  const deltas = [answer].flat()
  return [
    ...deltas.map((delta) => ({ delta })),
    { done: true, citation, budgetNote, a: deltas.join('') },
  ]
}

function toolCalls({ search }: { search: string[] }) {
  return search.map((query, index) => ({
    id: `call_${index}`,
    name: SEARCH_TOOL_NAME,
    args: { query },
  }))
}

export function encodeFrame(frame: Frame): string {
  return typeof frame === 'string' ? frame : `data: ${JSON.stringify(frame)}\n\n`
}
