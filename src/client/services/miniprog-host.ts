import type { MiniprogRequest } from '@/api/miniprog/miniprog-host-api'
import type { MiniprogImportOptions } from '@/api/miniprog/miniprog-requests'
import type { ClientFields } from '../client-fields'
import type { OpenOutsideMembers } from '../notes/open-outside'

export type MiniprogHostMembers = ReturnType<typeof miniprogHostMembers>

export function miniprogHostMembers(
  client: Pick<ClientFields, '_miniprog'> & Pick<OpenOutsideMembers, 'openWebPreview'>,
) {
  return {
    miniprogRequest: (request: MiniprogRequest) => client._miniprog.request(request),
    miniprogMapTile: (z: number, x: number, y: number) => client._miniprog.mapTile(z, x, y),
    miniprogImportPackage: (options: MiniprogImportOptions = {}) =>
      client._miniprog.importPackage(options),
    miniprogOpenTaskChat: async (sessionId: string) =>
      client.openWebPreview(client._miniprog.taskChatUrl(sessionId)),
  }
}
