import { expect, type MockInstance } from 'vitest'
import { settle } from './startApp.tsx'

/** Makes a mocked request wait for the test, which answers each call by its number, from 0. */
export function lateAnswers<Args extends unknown[], T>(
  request: MockInstance<(...args: Args) => Promise<T>>,
) {
  const calls: PromiseWithResolvers<T>[] = []
  request.mockImplementation(() => {
    const call = Promise.withResolvers<T>()
    calls.push(call)
    return call.promise
  })

  async function finish(index: number, how: (call?: PromiseWithResolvers<T>) => void) {
    await settle()
    expect(calls.length, 'requests sent').toBeGreaterThan(index)
    how(calls[index])
    await settle()
  }

  return {
    answer: (index: number, value: T) => finish(index, (call) => call?.resolve(value)),
    /** The failure arrives as it does over a channel, behind a prefix. */
    refuse: (index: number, message: string) =>
      finish(index, (call) =>
        call?.reject(new Error(`Error invoking remote method 'kelo:request': Error: ${message}`)),
      ),
  }
}
