/*
 * Ties page-object members to named channels, as one constant object with a group for each page
 * object. An entry has one of three shapes: `request` for a member that returns a promise, `push`
 * for one that subscribes a listener, and `message` for the rest. `as const` keeps the channel
 * names as literal types, and `satisfies` checks the entries against the members without widening
 * those literals. `types.ts` needs both, since it turns the literals into the keys of its reply
 * and payload maps, so a channel renamed here changes which names are accepted there.
 */
import type { PageObjects } from '../api/index.ts'
import { API_ROUTES } from './apiRoutes.ts'
import { asIs, type Routes } from './routes.ts'

/** The members that the bridge works out in the page, without a channel. */
type LocalMember = 'systemLocale' | 'platform' | 'getPathForFile'

/**
 * What the table has to cover. A member added to a page object fails to compile until it has a
 * route here or its name joins `LocalMember`. `Omit` runs on each page object in turn, so a name
 * in `LocalMember` is exempt in every object that has it, not just in one. `types.ts` looks up
 * member types here as well, to pair a route with its reply or payload.
 */
export type RoutedObjects = { [Name in keyof PageObjects]: Omit<PageObjects[Name], LocalMember> }

/**
 * Gives a request the payload `{}`. It declares no parameters, so arguments passed to it are
 * dropped, where `asIs` would send the first one, or `undefined` for a call without any. The
 * parentheses matter: `() => {}` would be an empty body that returns `undefined`. Each call builds
 * a new object, so payloads never share one.
 */
const emptyRecord = () => ({})

/**
 * Every channel, under the member of the page object that uses it. The sandboxed bridge bundles
 * this table, so it must not import a schema: payloads are checked in `src/main/ipc`.
 */
export const CHANNEL_TABLE = {
  kelo: API_ROUTES,
  keloClipboard: {
    writeText: { request: 'kelo:copyText', pack: asIs },
  },
  keloUpdater: {
    getStatus: { request: 'kelo:getUpdaterStatus' },
    checkForUpdates: { request: 'kelo:checkForUpdates' },
    downloadUpdate: { request: 'kelo:downloadUpdate' },
    installUpdate: { request: 'kelo:installUpdate' },
    moveToApplications: { request: 'kelo:moveToApplications' },
    setRecordingBusy: { request: 'kelo:setRecordingBusy', pack: asIs },
    setImportBusy: { request: 'kelo:setImportBusy', pack: asIs },
    onStatus: { push: 'kelo:updaterStatus' },
  },
  keloCalendar: {
    connect: { request: 'kelo:calendar:connect', pack: asIs },
    listConnections: { request: 'kelo:calendar:listConnections' },
    rename: { request: 'kelo:calendar:rename', pack: asIs },
    disconnect: { request: 'kelo:calendar:disconnect', pack: asIs },
    refresh: { request: 'kelo:calendar:refresh', pack: asIs },
    listEvents: { request: 'kelo:calendar:listEvents', pack: asIs },
    findOverlap: { request: 'kelo:calendar:findOverlap', pack: asIs },
    speakerNameSuggestions: { request: 'kelo:speakerNameSuggestions', pack: asIs },
    linkMeeting: { request: 'kelo:calendar:linkMeeting', pack: asIs },
    unlinkMeeting: { request: 'kelo:calendar:unlinkMeeting', pack: asIs },
    listEventsForDay: { request: 'kelo:calendar:listEventsForDay', pack: asIs },
    updateNoteSchedule: { request: 'kelo:calendar:updateNoteSchedule', pack: asIs },
    onEventsUpdated: { push: 'kelo:calendar:eventsUpdated' },
  },
  keloShare: {
    attendees: { request: 'kelo:share:attendees', pack: asIs },
    state: { request: 'kelo:share:state', pack: emptyRecord },
    prepare: { request: 'kelo:share:prepare', pack: asIs },
    copyAddresses: { request: 'kelo:share:copyAddresses', pack: asIs },
    revealFile: { request: 'kelo:share:revealFile', pack: emptyRecord },
    copyText: { request: 'kelo:share:copyText', pack: emptyRecord },
  },
  keloAccount: {
    verifyEmailCode: { request: 'kelo:account:verifyEmailCode', pack: (code) => ({ code }) },
    hasSession: { request: 'kelo:account:hasSession' },
  },
  keloLocale: {
    setLocale: { request: 'kelo:setLocale', pack: asIs },
  },
  keloWindow: {
    setTitleBarTheme: { request: 'kelo:setTitleBarTheme', pack: asIs },
    onLeaving: { push: 'kelo:leaving' },
  },
  keloCapture: {
    persistTrackPart: { request: 'kelo:persistTrackPart', pack: asIs },
    persistRecording: { request: 'kelo:persistRecording', pack: asIs },
    reportRecordingStatus: { message: 'kelo:recordingStatusChanged' },
    onModelProgress: { push: 'kelo:modelProgress' },
    onMeetingStored: { push: 'kelo:meetingStored', held: true },
    onRecordingRescued: { push: 'kelo:recordingRescued', held: true },
    onTranscribeProgress: { push: 'kelo:transcribeProgress' },
    onAuthLoggedOut: { push: 'kelo:authLoggedOut' },
    // These two are pushed as soon as the page has loaded, which can be before the UI subscribes.
    onOpenMeeting: { push: 'kelo:openMeeting', held: true },
    onOpenFileFromDock: { push: 'kelo:openFileFromDock', held: true },
    onAgentStreamChunk: { push: 'kelo:agentStreamChunk' },
    onAgentStreamDone: { push: 'kelo:agentStreamDone' },
    onAgentStreamError: { push: 'kelo:agentStreamError' },
    onAgentStreamToolCalls: { push: 'kelo:agentStreamToolCalls' },
    onTrayRequestStop: { push: 'kelo:trayRequestStop' },
    onTrayRequestPause: { push: 'kelo:trayRequestPause' },
    onTrayRequestResume: { push: 'kelo:trayRequestResume' },
    onTrayRequestCancel: { push: 'kelo:trayRequestCancel' },
    onTrayUpdateProject: { push: 'kelo:trayUpdateProject' },
    onTrayUpdateParticipantCount: { push: 'kelo:trayUpdateParticipantCount' },
  },
  keloAnnouncements: {
    image: { request: 'kelo:announcements:image', pack: asIs },
    openExternal: { request: 'kelo:announcements:external', pack: asIs },
    onInvalidated: { push: 'kelo:announcements:invalidated' },
    initialize: { request: 'kelo:announcements:init' },
    refresh: { request: 'kelo:announcements:refresh', pack: asIs },
    reserve: { request: 'kelo:announcements:reserve', pack: asIs },
    shown: { request: 'kelo:announcements:shown', pack: asIs },
    notShown: { request: 'kelo:announcements:notShown', pack: asIs },
    dismiss: { request: 'kelo:announcements:dismiss', pack: asIs },
    background: { request: 'kelo:announcements:background', pack: asIs },
    foreground: { request: 'kelo:announcements:foreground', pack: asIs },
  },
} as const satisfies { [Name in keyof RoutedObjects]: Routes<RoutedObjects[Name]> }

/** The launch argument of the page's process that carries the language for a first run. */
export const SYSTEM_LOCALE_ARGUMENT = '--kelo-system-locale='
