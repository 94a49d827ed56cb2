import { TAKES_PICTURE_STREAMS } from '@/foundation/build-config'
import type { LiveViewMedia } from '../desktop-api'

export type PlayerPhase = 'joining' | 'waiting' | 'playing' | 'error'

export interface LiveViewStats {
  width?: number
  height?: number
  fps?: number
  kbps?: number
  rttMs?: number
}

export interface PlayerCallbacks {
  onState: (phase: PlayerPhase, detail?: string) => void
  onStats?: (stats: LiveViewStats) => void
}

export interface LiveViewPlayer {
  stop(): Promise<void>
}

/** Shows the stream in the element. What a video service needs is loaded with its first view. */
export async function startLiveViewPlayer(
  media: LiveViewMedia,
  element: HTMLElement,
  callbacks: PlayerCallbacks,
): Promise<LiveViewPlayer> {
  if (media.provider === 'agora') {
    const { startDesktopAgoraPlayer } = await import('./agora-player')
    return startDesktopAgoraPlayer(media, element, callbacks)
  }
  if (media.provider === 'trtc') {
    const { startDesktopTrtcPlayer } = await import('./trtc-player')
    return startDesktopTrtcPlayer(media, element, callbacks)
  }
  if (media.provider === 'pictures' && TAKES_PICTURE_STREAMS) {
    const { startPicturePlayer } = await import('./picture-player')
    return startPicturePlayer(media, element, callbacks)
  }
  throw new Error(`Unsupported live view provider: ${media.provider}`)
}
