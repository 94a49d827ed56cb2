import { TAKES_PICTURE_STREAMS } from '@/foundation/build-config'
import type { LiveViewMedia } from '../desktop-api'
import type { LiveViewPlayer, PlayerCallbacks } from './live-view-player'

/** Shows the stream in the element. What a video service needs is loaded with its first view. */
export async function startLiveViewPlayer(
  media: LiveViewMedia,
  element: HTMLElement,
  { onState, onStats }: PlayerCallbacks,
): Promise<LiveViewPlayer> {
  const callbacks: PlayerCallbacks = {
    onStats,
    onState(phase, detail) {
      if (phase === 'playing') keepButtonsOff(element)
      onState(phase, detail)
    },
  }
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

/** Firefox lays a button of its own over films, which takes the clicks meant for the computer. */
function keepButtonsOff(element: HTMLElement): void {
  for (const video of element.querySelectorAll('video')) video.disablePictureInPicture = true
}
