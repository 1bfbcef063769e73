import { i18n, type TextKey } from './i18n.ts'

type GroupOf<Key> = Key extends `${infer Group}.generic` ? Group : never

/** A group of texts that has a `generic` one to fall back on, such as `agentPanel:errors`. */
type CodeGroup = GroupOf<TextKey>

/** The text for a code that arrives at run time, or the group's generic text when it has none. */
export function textForCode(
  group: CodeGroup,
  code: string,
  values: Record<string, string | number> = {},
): string {
  const own = `${group}.${code}`
  // A code is one key of the group, never a path that leads elsewhere.
  const known = /^\w+$/.test(code) && i18n.exists(own, { returnObjects: false })
  // The compiler cannot follow `exists`, which has just vouched for the key.
  const key = (known ? own : `${group}.generic`) as TextKey
  return i18n.t(key, { replace: values })
}
