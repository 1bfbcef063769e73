/*
 * Serves the built-in templates together with those an account has made. Changes and deletions go
 * through `findOwnTemplate`, which turns built-in templates away, so the list that all accounts
 * share stays as it is. An account's own templates live on the account object and are changed
 * there.
 */
import { randomUUID } from 'node:crypto'
import type { Template } from '@kelo/shared-types'
import { templateCreateSchema, templateUpdateSchema } from '@kelo/validation'
import { bodyOf, type Handler, Refusal, reply } from '../http.ts'
import type { Account } from './accounts.ts'
import type { Sessions } from './sessions.ts'

const BUILTIN_TEMPLATES: Template[] = [
  {
    id: 'standard',
    name: 'Стандарт',
    desc: 'Главное, решения и задачи',
    structure: '## Главное\n## Решения\n## Задачи',
    builtin: true,
  },
  {
    id: 'one-on-one',
    name: 'Один на один',
    desc: 'Разговор руководителя с сотрудником',
    structure: '## Как дела\n## Что мешает\n## Договорённости',
    builtin: true,
  },
  {
    id: 'client-call',
    name: 'Звонок с клиентом',
    desc: 'Запрос клиента и следующие шаги',
    structure: '## Запрос\n## Возражения\n## Следующие шаги',
    builtin: true,
  },
]

function templatesOf(account: Account): Template[] {
  return [...BUILTIN_TEMPLATES, ...account.templates]
}

export function findTemplate(account: Account, id: string): Template {
  // Only the built-in templates and this account's own are searched, so another account's template
  // gets the same 404 as an unknown id.
  const template = templatesOf(account).find((candidate) => candidate.id === id)
  if (!template) throw new Refusal(404, 'template_not_found')
  return template
}

function findOwnTemplate(account: Account, id: string): Template {
  const template = findTemplate(account, id)
  if (template.builtin) throw new Refusal(403, 'template_builtin')
  return template
}

export function templateRoutes({ authenticate }: Sessions) {
  return {
    'GET /templates': (request) => reply(200, templatesOf(authenticate(request))),

    'POST /templates'(request) {
      const account = authenticate(request)
      // `builtin` comes after the body, so nothing a client sends can set it.
      const template = {
        id: randomUUID(),
        ...bodyOf(request, templateCreateSchema),
        builtin: false,
      }
      account.templates.push(template)
      return reply(201, template)
    },

    'PATCH /templates/:id'(request) {
      const template = findOwnTemplate(authenticate(request), request.id)
      // `templatesOf` copies the list but not the templates in it, so this changes the very object
      // the account holds. The body is read first, and if that throws, the template is untouched.
      return reply(200, Object.assign(template, bodyOf(request, templateUpdateSchema)))
    },

    'DELETE /templates/:id'(request) {
      const account = authenticate(request)
      const template = findOwnTemplate(account, request.id)
      account.templates = account.templates.filter((other) => other !== template)
      return reply(204)
    },
  } satisfies Record<string, Handler>
}
