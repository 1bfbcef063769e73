// Without its catalog the application still runs, under a generic icon, so nothing else notices.

import fs from 'node:fs'
import path from 'node:path'
import { errorMessage } from '../../../src/shared/errors.ts'
import type { RunTool } from '../../lib/commands.ts'

const ICON_HINT = 'run `npm run icon:car` on a Mac and commit build/Assets.car'
/**
 * An entry of either type counts as an application icon.
 */
const APP_ICON_TYPES = ['IconImageStack', 'MultiSized Image']

function catalogProblem(catalog: string, iconName: string, run: RunTool): string | undefined {
  const unreadable = (reason: string) =>
    `assetutil --info Assets.car: could not read the catalog (${reason})`
  const { status, stdout, stderr } = run('/usr/bin/assetutil', ['--info', catalog])
  // The tool's own words are preferred; a silent failure is reported by its number, such as `exit
  // 1`.
  if (status !== 0) return unreadable(stderr.trim() || `exit ${status}`)

  try {
    // Output that is not JSON throws and is reported as unreadable. Valid JSON that is no list
    // gets past this and is reported as having no icon.
    const assets: unknown = JSON.parse(stdout)
    // `asset?.` lets a null entry pass as no match. `asset.Name` needs no such guard, since it is
    // read only after the type has matched.
    const hasIcon =
      Array.isArray(assets) &&
      assets.some((asset) => APP_ICON_TYPES.includes(asset?.AssetType) && asset.Name === iconName)
    return hasIcon ? undefined : `Assets.car has no app icon named "${iconName}" (CFBundleIconName)`
  } catch (error) {
    return unreadable(errorMessage(error))
  }
}

function iconProblem(bundle: string, run: RunTool): string | undefined {
  const catalog = path.join(bundle, 'Contents/Resources/Assets.car')
  // An absent catalog gives `undefined` and an empty one a size of 0, so one test covers both.
  if (!fs.statSync(catalog, { throwIfNoEntry: false })?.size) {
    return 'missing or empty Contents/Resources/Assets.car (app icon catalog not packaged)'
  }

  const plist = path.join(bundle, 'Contents/Info.plist')
  const key = run('plutil', ['-extract', 'CFBundleIconName', 'raw', '-o', '-', plist])
  // A failed query and a blank value both become an empty name and share one report.
  const iconName = key.status === 0 ? key.stdout.trim() : ''
  if (!iconName) return 'Info.plist has no CFBundleIconName (mac.extendInfo in electron-builder.ts)'
  return catalogProblem(catalog, iconName, run)
}

export function checkAppIcon(bundle: string, run: RunTool): string | undefined {
  const problem = iconProblem(bundle, run)
  // A passed check stays `undefined`, which the caller filters out; only a real problem gets the
  // hint.
  return problem && `${problem} — ${ICON_HINT}`
}
