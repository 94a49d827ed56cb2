import { asList } from '@/foundation/values/json-values'
import type { CloudAuth } from '../http/client-headers'
import { requestConnector, requiredRecord } from './connector-request'

/** A conversation that an orbel holds through one of its channels, with a model of its own. */
export interface OrbelLane {
  id: string
  kind: string
  connectorId?: string
  title?: string
  conversationKey: string
  modelId?: string | null
  lastActivityAt?: string
}

export async function fetchOrbelLanes(auth: CloudAuth, orbelId: string): Promise<OrbelLane[]> {
  return asList((await requestConnector(auth, 'GET', orbelId, '/lanes')).lanes) as OrbelLane[]
}

export async function patchOrbelLane(
  auth: CloudAuth,
  orbelId: string,
  laneId: string,
  patch: Pick<OrbelLane, 'modelId'>,
): Promise<OrbelLane> {
  const path = `/lanes/${encodeURIComponent(laneId)}`
  const answer = await requestConnector(auth, 'PATCH', orbelId, path, patch)
  return requiredRecord(answer, 'lane', 'lane')
}
