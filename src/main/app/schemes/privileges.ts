import { AUDIO_SCHEME } from '../../../shared/meetings/meetingAudioUrl.ts'
import { APP_SCHEME } from './appScheme.ts'

export const PRIVILEGED_SCHEMES = [
  {
    // Only a media element loads it, and can seek only on a standard scheme.
    scheme: AUDIO_SCHEME,
    privileges: {
      standard: true,
      secure: true,
      stream: true,
      supportFetchAPI: false,
      corsEnabled: false,
    },
  },
  {
    // Module scripts and stylesheets are requested in CORS mode.
    scheme: APP_SCHEME,
    privileges: {
      standard: true,
      secure: true,
      stream: false,
      supportFetchAPI: true,
      corsEnabled: true,
    },
  },
]
