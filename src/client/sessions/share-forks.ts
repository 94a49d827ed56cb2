import type { Unsubscribe } from '@/foundation/listeners'
import type { SessionDetail } from './session-records'

export interface ShareForkRequest {
  token: string
}

import { notBuilt } from '../not-built'

export interface ShareForkMembers {
  forkShare(token: string, target: 'cloud' | 'local'): Promise<SessionDetail>
  /** True when the link asks for a copy of a shared conversation. */
  handleShareForkDeepLinkUrl(url: string): boolean
  onShareForkDeepLink(listener: (request: ShareForkRequest) => void): Unsubscribe
  peekShareForkDeepLink(): ShareForkRequest | null
  clearShareForkDeepLink(): void
}

export function shareForkMembers(): ShareForkMembers {
  return notBuilt<ShareForkMembers>(
    'forkShare',
    'handleShareForkDeepLinkUrl',
    'onShareForkDeepLink',
    'peekShareForkDeepLink',
    'clearShareForkDeepLink',
  )
}
