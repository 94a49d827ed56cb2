import { asText } from '@/foundation/values/json-values'
import {
  idText,
  listOf,
  orElse,
  orNull,
  recordReader,
  timeText,
} from '@/foundation/values/record-reader'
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

const readLane = recordReader<OrbelLane>(
  { id: idText, kind: orElse(asText, ''), conversationKey: orElse(asText, '') },
  { connectorId: idText, title: asText, modelId: orNull(asText), lastActivityAt: timeText },
)

export async function fetchOrbelLanes(auth: CloudAuth, orbelId: string): Promise<OrbelLane[]> {
  const { lanes } = await requestConnector(auth, 'GET', orbelId, '/lanes')
  return listOf(readLane)(lanes) ?? []
}

export async function patchOrbelLane(
  auth: CloudAuth,
  orbelId: string,
  laneId: string,
  patch: Pick<OrbelLane, 'modelId'>,
): Promise<OrbelLane> {
  const path = `/lanes/${encodeURIComponent(laneId)}`
  const answer = await requestConnector(auth, 'PATCH', orbelId, path, patch)
  return requiredRecord(answer, 'lane', readLane, 'lane')
}
