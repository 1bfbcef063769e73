// Each check gives its problem, if it found one. All look at the bundle: the disk image is neither
// signed nor stapled.

import path from 'node:path'
import { outputOf, type RunTool, scratchFolder, type ToolResult } from '../../lib/commands.ts'

const AUTHORITY = 'Authority=Developer ID Application'
/** The mark that a browser leaves on a download. */
const QUARANTINE = '0081;00000000;Safari;;'

function problemOf(result: ToolResult, heading: string): string | undefined {
  return result.status === 0 ? undefined : `${heading}:\n${outputOf(result)}`
}

export function checkSigningAuthority(bundle: string, run: RunTool): string | undefined {
  // Judged by its words, since some versions of the tool end this query with a failure status.
  const report = outputOf(run('codesign', ['-dv', '--verbose=4', bundle]))
  if (report.includes(AUTHORITY)) return undefined
  return `codesign: expected "${AUTHORITY}", got:\n${report || '(no output)'}`
}

export function checkNotarization(bundle: string, run: RunTool): string | undefined {
  const result = run('xcrun', ['stapler', 'validate', bundle])
  return problemOf(result, 'xcrun stapler validate (.app): failed')
}

/** Assesses a copy as the user will have it: dragged out of a download. */
export function checkGatekeeper(bundle: string, run: RunTool): string | undefined {
  using scratch = scratchFolder('kelo-verify-quarantine-')
  const copy = path.join(scratch.path, path.basename(bundle))
  return (
    // A plain recursive copy can break the frameworks' links, and with them the seal.
    problemOf(run('ditto', [bundle, copy]), 'ditto (copy .app for quarantine test): failed') ??
    problemOf(
      run('xattr', ['-w', 'com.apple.quarantine', QUARANTINE, copy]),
      'xattr -w com.apple.quarantine on the copied .app: failed',
    ) ??
    problemOf(
      run('xcrun', ['spctl', '-a', '-vvv', '-t', 'execute', copy]),
      'spctl -a -t execute (quarantined .app copy): rejected',
    )
  )
}
