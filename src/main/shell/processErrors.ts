import type { Crashes } from './shell.ts'

/** Both hosts run on Node, whose process reports the errors that nobody caught. */
export const processErrors: Pick<Crashes, 'onUncaughtError' | 'onUnhandledRejection'> = {
  onUncaughtError: (listener) => process.on('uncaughtException', listener),
  onUnhandledRejection: (listener) => process.on('unhandledRejection', listener),
}
