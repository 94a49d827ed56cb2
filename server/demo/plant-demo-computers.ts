import type { Account } from '../account/accounts'
import { plantComputer } from '../computer/computers'
import { officePc, studioMac } from '../computer/host-seed'
import type { ServerCore } from '../core/server-core'

/** Two computers that are always on: one open to the account's phones, one with a password. */
export function plantDemoComputers(core: ServerCore, account: Account): void {
  plantComputer(core, account, studioMac, 'studio')
  plantComputer(core, account, officePc, 'office')
}
