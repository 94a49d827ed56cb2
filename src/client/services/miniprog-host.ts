import { MiniprogHostApi, type MiniprogRequest } from '@/api/miniprog/host-api'
import type { MiniprogImportOptions } from '@/api/miniprog/requests'
import type { Account } from '../account/account'
import type { OpenOutsideMembers } from '../notes/open-outside'

export type MiniprogHostMembers = ReturnType<typeof miniprogHostMembers>

export function miniprogHostMembers(
  account: Account,
  { openWebPreview }: Pick<OpenOutsideMembers, 'openWebPreview'>,
) {
  const host = new MiniprogHostApi(
    () => account.cloudAuth(),
    (failure) => account.reportFailure(failure),
  )
  return {
    miniprogRequest: (request: MiniprogRequest) => host.request(request),
    miniprogMapTile: (z: number, x: number, y: number) => host.mapTile(z, x, y),
    miniprogImportPackage: (options: MiniprogImportOptions = {}) => host.importPackage(options),
    miniprogOpenTaskChat: async (sessionId: string) => openWebPreview(host.taskChatUrl(sessionId)),
  }
}
