import type { PageObjects } from '../src/shared/api/index.ts'
import {
  CHANNEL_TABLE,
  type Route,
  type RoutedObjects,
  SYSTEM_LOCALE_ARGUMENT,
} from '../src/shared/channels/index.ts'
import { createListeners, type Subscribe } from '../src/shared/listeners.ts'
import { mapValues } from '../src/shared/mapValues.ts'
import type { BridgeTransport } from './transport.ts'

/** Builds the objects that the page sees. They check nothing; the main process does. */
export function createBridgeObjects(transport: BridgeTransport): PageObjects {
  // The table's own type guarantees a route of the right kind for every member.
  const routed = mapValues(CHANNEL_TABLE, (routes: Record<string, Route>) =>
    mapValues(routes, (route) => createMember(transport, route)),
  ) as unknown as RoutedObjects

  return {
    ...routed,
    keloLocale: { ...routed.keloLocale, systemLocale: systemLocale(transport.launchArguments) },
    keloCapture: {
      platform: transport.platform,
      getPathForFile: (file) => transport.pathForFile(file),
      ...routed.keloCapture,
    },
  }
}

function createMember(transport: BridgeTransport, route: Route) {
  if ('request' in route) {
    return (...args: unknown[]) => transport.request(route.request, route.pack?.(...args))
  }
  if ('message' in route) return (payload: unknown) => void transport.send(route.message, payload)
  return createSubscription(transport, route.push, route.held)
}

function createSubscription(
  transport: BridgeTransport,
  channel: string,
  holdsEarlyPushes = false,
): Subscribe<unknown[]> {
  const listeners = createListeners<unknown[]>()
  const held: unknown[] = []

  transport.onPush(channel, (payload) => {
    if (holdsEarlyPushes && listeners.size === 0) held.push(payload)
    else if (payload === undefined) listeners.emit()
    else listeners.emit(payload)
  })

  return (listener) => {
    while (held.length > 0) listener(held.shift())
    return listeners.add(listener)
  }
}

function systemLocale(launchArguments: readonly string[]): string | undefined {
  return launchArguments.find((arg) => arg.startsWith(SYSTEM_LOCALE_ARGUMENT))?.split('=')[1]
}
