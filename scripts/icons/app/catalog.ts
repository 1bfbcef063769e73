/*
 * Compiles the Icon Composer document in the build folder into an asset catalog with Xcode's
 * `actool`. The compiler writes to a scratch folder, and its result is copied to the build folder
 * only after all the checks have passed, so a refused run leaves an earlier catalog as it was.
 * Commands go through the `run` that the caller supplies.
 */
import fs from 'node:fs'
import path from 'node:path'
import { outputOf, type RunTool, scratchFolder } from '../../lib/commands.ts'
import { Refusal } from '../../lib/pipelineStep.ts'
import { ICON_NAME } from '../../packaging/packagedLayout.ts'

const CATALOG = 'Assets.car'

function actoolArgs(document: string, folder: string, plist: string): string[] {
  const options = {
    '--compile': folder,
    '--app-icon': ICON_NAME,
    '--enable-on-demand-resources': 'NO',
    '--development-region': 'en',
    '--target-device': 'mac',
    '--platform': 'macosx',
    '--minimum-deployment-target': '12.0',
    '--output-partial-info-plist': plist,
  }
  // Flattening the pairs gives each option followed by its value: `--compile`, the folder,
  // `--app-icon`, the name and so on.
  return ['actool', document, ...Object.entries(options).flat()]
}

/** Compiles the catalog from which macOS 26 draws the icon, and gives its path. */
export function compileIconCatalog(buildDir: string, run: RunTool): string {
  const document = path.join(buildDir, `${ICON_NAME}.icon`)
  if (!fs.existsSync(document)) throw new Refusal(`missing icon source: ${document}`)
  if (run('xcrun', ['--find', 'actool']).status !== 0) {
    throw new Refusal(
      'actool not found. Xcode 26+ required (install it and run `xcode-select -s`).',
    )
  }

  // `using` disposes of the folder when the function ends, by return or by throw, so the catalog
  // must be copied out before that.
  using scratch = scratchFolder('kelo-icon-car-')
  const compiled = path.join(scratch.path, CATALOG)
  const plist = path.join(scratch.path, 'partial.plist')
  const result = run('xcrun', actoolArgs(document, scratch.path, plist))
  // Each rejection carries the output of `actool`, even where a later check is what failed.
  const rejection = (reason: string) => new Refusal(`${reason}:\n${outputOf(result)}`)

  // The compiler can end well and still have made nothing of use.
  if (result.status !== 0) throw rejection('actool failed (Xcode 26+ required)')
  if (/error:/i.test(result.stdout)) throw rejection('actool reported errors')
  // A missing file gives undefined here and an empty one gives size 0, so one condition covers
  // both.
  if (!fs.statSync(compiled, { throwIfNoEntry: false })?.size) {
    throw rejection(`actool produced no ${CATALOG}`)
  }
  if (!fs.existsSync(plist)) throw rejection('actool wrote no partial Info.plist')

  const keys = run('plutil', ['-convert', 'json', '-o', '-', plist])
  // If `plutil` fails, the name stays undefined and is refused below like a wrong one.
  const iconName: unknown = keys.status === 0 ? JSON.parse(keys.stdout).CFBundleIconName : undefined
  if (iconName !== ICON_NAME) {
    throw rejection(
      `partial plist CFBundleIconName is ${JSON.stringify(iconName)}, expected "${ICON_NAME}"`,
    )
  }

  const catalog = path.join(buildDir, CATALOG)
  fs.copyFileSync(compiled, catalog)
  return catalog
}
