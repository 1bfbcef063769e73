// Lengths are UTF-16 units. A field in the UI takes its bound from here, like its schema.

export const ID_MAX = 64

/** The most speakers that may own segments in one meeting, and the highest count to ask for. */
export const MAX_PARTICIPANTS = 8

export const PROJECT_NAME_MAX = 80
export const MEETING_TITLE_MAX = 200
export const SPEAKER_NAME_MAX = 80
export const TAG_MAX = 40
export const TAGS_MAX_COUNT = 12
export const TIMECODE_MAX = 16
export const SEGMENT_EDIT_MAX = 10_000
export const SUMMARY_MAX = 200_000
/** The text of a whole transcript, and of an exported file. */
export const DOCUMENT_TEXT_MAX = 5_000_000
export const FILE_NAME_MAX = 200
export const FILE_PATH_MAX = 4096
export const SEARCH_QUERY_MAX = 2000

/** The bounds of a timed document's length, in minutes. The lower one binds only a change. */
export const MIN_NOTE_SCHEDULE_MIN = 5
export const MAX_NOTE_DURATION_MIN = 24 * 60

export const EMAIL_MAX = 254
export const EMAIL_CODE_LENGTH = 6
export const PASSWORD_MIN = 8
export const PASSWORD_MAX = 200
export const PROFILE_NAME_MAX = 80

export const TEMPLATE_NAME_MAX = 100
export const TEMPLATE_DESC_MAX = 200
export const TEMPLATE_STRUCTURE_MAX = 10_000

export const AGENT_QUERY_MAX_CHARS = 2000
export const AGENT_ANSWER_MAX_CHARS = SUMMARY_MAX
export const AGENT_CONTEXT_MAX_CHARS = 50_000
export const AGENT_TRANSCRIPT_MAX_CHARS = 300_000
export const AGENT_TRANSCRIPT_MAX_SECONDS = 86_400
export const AGENT_FRAGMENTS_MAX_COUNT = 500
export const AGENT_FRAGMENT_TITLE_MAX_CHARS = MEETING_TITLE_MAX
export const AGENT_FRAGMENT_DATE_MAX_CHARS = 32
export const AGENT_FRAGMENT_TC_MAX_CHARS = TIMECODE_MAX
/** A saved citation is titled "<meeting title> · <date>". */
export const AGENT_CITATION_TITLE_MAX_CHARS =
  AGENT_FRAGMENT_TITLE_MAX_CHARS + ' · '.length + AGENT_FRAGMENT_DATE_MAX_CHARS
export const AGENT_CITATION_TC_MAX_CHARS = 20
export const AGENT_HISTORY_MAX_TURNS = 6
/** An answer cut to 2,000 units, and the marker that says it was cut. */
export const AGENT_HISTORY_ANSWER_MAX_CHARS = 2015
export const AGENT_CONVERSATION_TITLE_MAX = 200

export const MAX_CALENDAR_CONNECTIONS = 10
export const CALENDAR_NAME_MAX = 60
export const CALENDAR_URL_MAX = 2048
export const CALENDAR_USERNAME_MAX = 256
export const CALENDAR_PASSWORD_MAX = 1024
export const CALENDAR_EVENT_ID_MAX = 200
export const CALENDAR_EVENT_TITLE_MAX = 500
export const CALENDAR_EVENT_LOCATION_MAX = 500
export const CALENDAR_EVENT_DESCRIPTION_MAX = 5000
export const CALENDAR_ATTENDEE_NAME_MAX = 200

export const SHARE_MAX_RECIPIENTS = 1000
