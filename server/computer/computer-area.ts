/*
 * Sets up one Relay on the shared computers and gives it the sockets that arrive at the connect
 * path; registerDesk is called only if settings.faults is on.
 */
import type { ServerCore } from '../core/server-core'
import { computersOf } from './computers'
import { registerDesk } from './desk'
import { registerHarnessImages } from './harness-images'
import { Relay } from './relay'

/** The relay to the user's own computers, and two simulated ones. */
export function registerComputer(core: ServerCore): void {
  const computers = computersOf(core)
  const relay = new Relay(core, computers)
  core.sockets.on('/harness/v1/connect', (socket, url) => relay.connect(socket, url))
  registerHarnessImages(core)
  if (core.settings.faults) registerDesk(core, computers, relay)
}
