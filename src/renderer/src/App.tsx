import { MicAccessAlert } from './components/alerts/MicAccessAlert.tsx'
import { LaunchScreen } from './screens/launch/LaunchScreen.tsx'
import { SessionChecking } from './screens/launch/SessionChecking.tsx'
import { VerifyEmail } from './screens/verifyEmail/VerifyEmail.tsx'
import { Shell } from './shell/Shell.tsx'
import { AppProvider } from './state/AppProvider.tsx'

/** What follows the shell lies over every screen, the gates included; the later, the higher. */
export function App() {
  return (
    <AppProvider>
      <div className="window-drag-strip" aria-hidden="true" />
      <LaunchScreen />
      <SessionChecking />
      <Shell />
      <MicAccessAlert />
      <VerifyEmail />
    </AppProvider>
  )
}
