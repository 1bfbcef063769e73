import { execFileSync } from 'node:child_process'
import fs from 'node:fs'
import path from 'node:path'
import { PRIVATE_FOLDER_MODE } from '../../src/main/util/atomicFile.ts'
import { isInsideRoot } from '../../src/main/util/isInsideRoot.ts'

/** This working tree and, when it is a linked one, the main checkout. */
function repositoryRoots(): string[] {
  const ask = (flag: string) =>
    execFileSync('git', ['rev-parse', '--path-format=absolute', flag], {
      cwd: import.meta.dirname,
      encoding: 'utf8',
      stdio: 'pipe',
    }).trim()
  const roots = [ask('--show-toplevel'), path.dirname(ask('--git-common-dir'))]
  return roots.map((root) => fs.realpathSync(root))
}

/** Evaluation files hold what was said in real meetings, so none may land where it can be committed. */
export function prepareOutputFolder(folder: string): string {
  const roots = repositoryRoots()
  function outsideRepository(candidate: string): string {
    const root = roots.find((each) => isInsideRoot(each, candidate))
    if (root) throw new Error(`--out must be outside the git repo (${root})`)
    return candidate
  }

  fs.mkdirSync(outsideRepository(path.resolve(folder)), {
    recursive: true,
    mode: PRIVATE_FOLDER_MODE,
  })
  return outsideRepository(fs.realpathSync(folder))
}
