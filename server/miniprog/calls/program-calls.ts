/*
 * Finds the method that a page or job names and runs it with the call. Data and vault methods are
 * there from the start, the constructor adds those for the net and secrets, and other areas use
 * `add`.
 */
import type { MiniprogCallResult } from '@/miniprog/service/records'
import { ApiError } from '../../core/api-error'
import type { ProgramSecrets } from '../program/program-secrets'
import { dataCalls } from './data-calls'
import { netRequest } from './net-request'
import type { CallMethod, ProgramCall } from './program-call'
import { vaultCalls } from './vault-calls'

/** All that pages and jobs can ask of the service; areas of it add their own. */
export class ProgramCalls {
  private readonly methods = new Map<string, CallMethod>([
    ...Object.entries(dataCalls),
    ...Object.entries(vaultCalls),
  ])

  constructor(secrets: ProgramSecrets) {
    this.add('net.request', (call) =>
      netRequest(call, (slot) => secrets.valueOf(call.account.id, call.program, slot)),
    )
    this.add('secrets.login', () => {
      const text = 'Signing in to websites needs the Orbel desktop app.'
      throw new ApiError(409, text, 'LOGIN_UNAVAILABLE')
    })
  }

  add(name: string, method: CallMethod): void {
    // A name that is already taken is replaced without an error.
    this.methods.set(name, method)
  }

  async run(method: string, call: ProgramCall): Promise<MiniprogCallResult> {
    // A Map knows no inherited names: `constructor` ends in UNKNOWN_METHOD like any other unknown
    // one.
    const run = this.methods.get(method)
    if (run) return run(call)
    throw new ApiError(404, `There is no method "${method}"`, 'UNKNOWN_METHOD')
  }
}
