import { errorCode } from '../../shared/errors.ts'

/** Ends at a path, a quotation or another language, since what follows may be the user's. */
const PLAIN_WORDS = /^[\w ,.:;()=-]*/
const CODE = /^\w+$/
const PLACE = /^ {4}at .*?([^\\/(\s]+:\d+:\d+)\)?$/gm

/**
 * All that may be logged of an error: what it is and where in the code it arose. The message of any
 * but a plain one can quote a file's name or a piece of an answer.
 */
export function traceOf(error: unknown): string {
  if (!(error instanceof Error)) return typeof error
  const { message, stack = '' } = error
  const words = error.constructor === Error ? message.match(PLAIN_WORDS)?.[0].trim() : undefined
  const code = errorCode(error)?.match(CODE)?.[0]
  const places = [...stack.replace(message, '').matchAll(PLACE)].map(([, place]) => place)
  const kind = error.name === 'Error' ? error.constructor.name : error.name
  return [[kind, words, code].filter(Boolean).join(': '), ...places].join(' < ')
}

/** For whatever is logged from now on, also by Electron, which prints what a handler throws. */
export function traceErrorsOnConsole(): void {
  for (const level of ['error', 'warn', 'info', 'log'] as const) {
    const write = console[level].bind(console)
    console[level] = (...values: unknown[]) =>
      write(...values.map((value) => (value instanceof Error ? traceOf(value) : value)))
  }
}
