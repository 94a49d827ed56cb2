import { TAKES_PICTURE_STREAMS } from '@/foundation/build-config'
import type { LiveViewMedia } from '../desktop-api'
import type { LiveViewPlayer, PlayerCallbacks } from './live-view-player'

/** Shows the stream in the element. */
export async function startLiveViewPlayer(
  media: LiveViewMedia,
  element: HTMLElement,
  callbacks: PlayerCallbacks,
): Promise<LiveViewPlayer> {
  const films = keepButtonsOff(element)
  try {
    const player = await startPlayer(media, element, callbacks)
    return {
      stop() {
        films.disconnect()
        return player.stop()
      },
    }
  } catch (error) {
    films.disconnect()
    throw error
  }
}

/** What a video service needs is loaded with its first view. */
async function startPlayer(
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

/**
 * Firefox lays a button of its own over films, which takes the clicks meant for the computer. It decides
 * on it before the first picture, so each film is told as soon as a player has put it there.
 */
function keepButtonsOff(element: HTMLElement): MutationObserver {
  const watcher = new MutationObserver(() => {
    for (const video of element.querySelectorAll('video')) video.disablePictureInPicture = true
  })
  watcher.observe(element, { childList: true, subtree: true })
  return watcher
}
