// The main process of an end-to-end test: the real application on the posed browser host.

import { startKelo } from '../../../src/main/app/startKelo.ts'
import { errorMessage } from '../../../src/shared/errors.ts'
import type { HostCall, HostReport } from './hostProcess.ts'
import { createPosedHost, type Pose } from './posedHost.ts'

const pose: Pose = JSON.parse(process.argv[2] ?? '')
const report = (message: HostReport) => process.send?.(message)
const { shell, controls } = await createPosedHost(pose, (url) => report({ url }))

process.on('message', async ({ id, name, args }: HostCall) => {
  try {
    report({ id, outcome: { value: await Reflect.apply(controls[name], controls, args) } })
  } catch (error) {
    report({ id, outcome: { error: errorMessage(error) } })
  }
})
// The channel closes when the test process ends, so no Kelo is left running without it.
process.on('disconnect', () => process.exit(1))

/**
 * Not awaited yet: the links and files below are handed over without waiting for the start to
 * finish, as when the system opens them during a launch.
 */
const started = startKelo(shell, process.env, pose.build)
for (const opened of pose.openedAtStart) {
  if ('url' in opened) controls.openUrl(opened.url)
  else controls.openFile(opened.file)
}
await started
