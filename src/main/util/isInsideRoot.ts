import path from 'node:path'

/** Whether `file` is `root` or lies below it. Compares names only; no link is followed. */
export function isInsideRoot(root: string, file: string, rules: typeof path.posix = path): boolean {
  const relative = rules.relative(root, file)
  return !rules.isAbsolute(relative) && relative.split(rules.sep)[0] !== '..'
}
