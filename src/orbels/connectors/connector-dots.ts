import type { ImConnectorsState } from '@/api/connectors/im-connectors'

/** Beside the name of a connection: whether it works or waits for the user; nothing without one. */
export type ConnectorDot = 'connected' | 'attention' | null

export function connectorDot(
  connector: { status: string } | null,
  isFullyConnected: boolean,
): ConnectorDot {
  if (!connector) return null
  return connector.status === 'active' && isFullyConnected ? 'connected' : 'attention'
}

export const wechatDot = ({ connector }: ImConnectorsState['wechat']) =>
  connectorDot(connector, true)

export const feishuDot = ({ connector }: ImConnectorsState['feishu']) =>
  connectorDot(connector, Boolean(connector?.ownerBound && connector.connectedAt))
