/*
 * Composes the whole window as one tree. AppProvider encloses everything, RecordingLifeline all
 * but the drag strip and the live region, and Announcements the shell alone. App takes no props,
 * keeps no state and sets no condition on any element, so whether a screen, pill or alert shows at
 * a given moment is decided inside that component.
 */
import { Announcements } from './announcements/Announcements.tsx'
import { ImportBusyAlert } from './components/alerts/ImportBusyAlert.tsx'
import { ImportExplainerAlert } from './components/alerts/ImportExplainerAlert.tsx'
import { MicAccessAlert } from './components/alerts/MicAccessAlert.tsx'
import { ModelBusyAlert } from './components/alerts/ModelBusyAlert.tsx'
import { LiveRegion } from './components/LiveRegion.tsx'
import { ImportDialogs } from './screens/import/ImportDialogs.tsx'
import { LaunchScreen } from './screens/launch/LaunchScreen.tsx'
import { SessionChecking } from './screens/launch/SessionChecking.tsx'
import { VerifyEmail } from './screens/verifyEmail/VerifyEmail.tsx'
import { ImportProgressPill } from './shell/cards/ImportProgressPill.tsx'
import { ModelDownloadPill } from './shell/cards/ModelDownloadPill.tsx'
import { PdnConsentAlert } from './shell/cards/PdnConsentAlert.tsx'
import { SignInWaitsCard } from './shell/cards/SignInWaitsCard.tsx'
import { RecordingLifeline } from './shell/RecordingLifeline.tsx'
import { Shell } from './shell/Shell.tsx'
import { AppProvider } from './state/AppProvider.tsx'

/** What follows the shell lies over every screen, the gates included; the later, the higher. */
export function App() {
  // Moving a sibling changes what covers what: VerifyEmail lies over the pills and the three busy
  // and microphone alerts before it, but under the import explainer, the consent alert and the
  // import dialogs.
  return (
    <AppProvider>
      <div className="window-drag-strip" aria-hidden="true" />
      <LiveRegion />
      <RecordingLifeline>
        <LaunchScreen />
        <SessionChecking />
        <Announcements>
          <Shell />
        </Announcements>
        <ModelDownloadPill />
        <ImportProgressPill />
        <SignInWaitsCard />
        <ModelBusyAlert />
        <MicAccessAlert />
        <ImportBusyAlert />
        <VerifyEmail />
        <ImportExplainerAlert />
        <PdnConsentAlert />
        <ImportDialogs />
      </RecordingLifeline>
    </AppProvider>
  )
}
