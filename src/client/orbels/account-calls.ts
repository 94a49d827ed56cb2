import type { CloudAuth } from '@/api/http/client-headers'

/** Makes members of functions that ask the server: the client adds the account, or refuses. */
export function accountCalls(account: { requireCloudAuth(): CloudAuth }) {
  return <Input extends unknown[], Result>(
    call: (auth: CloudAuth, ...input: Input) => Promise<Result>,
  ) => {
    return async (...input: Input): Promise<Result> => call(account.requireCloudAuth(), ...input)
  }
}
