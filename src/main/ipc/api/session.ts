/*
 * Connects the channels for signing in, the account and consent to the API. Calls without input
 * ignore whatever the page sends, and the others pass a schema first.
 */
import * as schemas from '@kelo/validation'
import type { KeloApi } from '../../../shared/api/index.ts'
import { parsed, type SomeHandlers } from '../handlers.ts'

export function sessionHandlers(api: KeloApi) {
  // Login, registration and password change pass the checked object on whole. The name update
  // unwraps its one field, and the resend call takes email and kind as separate arguments, in that
  // order.
  return {
    'kelo:getUser': () => api.getUser(),
    'kelo:getAuth': () => api.getAuth(),
    'kelo:cancelSignIn': () => api.cancelSignIn(),
    'kelo:logout': () => api.logout(),
    'kelo:refreshMe': () => api.refreshMe(),
    'kelo:deleteAccount': () => api.deleteAccount(),
    'kelo:isSessionPersistent': () => api.isSessionPersistent(),
    'kelo:setCloudConsent': () => api.setCloudConsent(),
    'kelo:reacceptPdnConsent': () => api.reacceptPdnConsent(),
    'kelo:login': parsed(schemas.authCredentialsSchema, (request) => api.login(request)),
    'kelo:register': parsed(schemas.registerCredentialsSchema, (request) => api.register(request)),
    'kelo:updateName': parsed(schemas.profileUpdateSchema, ({ name }) => api.updateName(name)),
    'kelo:changePassword': parsed(schemas.passwordChangeSchema, (request) =>
      api.changePassword(request),
    ),
    'kelo:resendVerificationEmail': parsed(schemas.resendVerificationSchema, ({ email, kind }) =>
      api.resendVerificationEmail(email, kind),
    ),
  } satisfies SomeHandlers
}
