import type { IAgoraRTC, IAgoraRTCRemoteUser, UID } from 'agora-rtc-sdk-ng'
import { errorText } from '@/foundation/async/error-text'
import type { LiveViewMedia } from '../desktop-api'
import type { LiveViewPlayer, PlayerCallbacks } from './live-view-player'

type AgoraMedia = Extract<LiveViewMedia, { provider: 'agora' }>

const STATS_MS = 2000
/** Of the service's many messages only warnings are of use. */
const LOG_LEVEL = 3

/** Watches the publisher's video, without its sound and without anybody else's. */
export async function startDesktopAgoraPlayer(
  { appId, channel, token, uid, publisherUid }: AgoraMedia,
  element: HTMLElement,
  { onState, onStats }: PlayerCallbacks,
  loadSdk: () => Promise<IAgoraRTC> = async () => (await import('agora-rtc-sdk-ng')).default,
): Promise<LiveViewPlayer> {
  const sdk = await loadSdk()
  sdk.setLogLevel(LOG_LEVEL)
  const client = sdk.createClient({ mode: 'live', codec: 'h264' })
  let isStopped = false
  let isPlaying = false
  const report: typeof onState = (phase, detail) => {
    if (isStopped) return
    isPlaying = phase === 'playing'
    onState(phase, detail)
  }
  const isPublisher = (user: { uid: UID }) => String(user.uid) === String(publisherUid)

  client.on('user-published', async (user: IAgoraRTCRemoteUser, kind: string) => {
    if (kind !== 'video' || !isPublisher(user)) return
    try {
      const track = await client.subscribe(user, 'video')
      if (isStopped) return
      track.play(element, { fit: 'contain' })
      report('playing')
    } catch (error) {
      report('error', `subscribe: ${errorText(error)}`)
    }
  })
  client.on('user-unpublished', (user: IAgoraRTCRemoteUser, kind: string) => {
    if (kind === 'video' && isPublisher(user)) report('waiting')
  })
  client.on('connection-state-change', (state: string, _before: string, reason?: string) => {
    if (state !== 'DISCONNECTED' || reason === 'LEAVE') return
    report('error', `disconnected: ${reason ?? 'unknown'}`)
  })
  client.on('token-privilege-did-expire', () =>
    report('error', 'viewer token expired; reopen the view'),
  )

  report('joining')
  try {
    await client.setClientRole('audience', { level: 1 })
    await client.join(appId, channel, token, uid)
  } catch (error) {
    isStopped = true
    await client.leave().catch(() => undefined)
    throw error
  }
  if (!isPlaying) report('waiting')

  const timer = onStats && setInterval(() => onStats(statsOf(client, publisherUid)), STATS_MS)
  return {
    async stop() {
      if (isStopped) return
      isStopped = true
      clearInterval(timer)
      await client.leave().catch(() => undefined)
    },
  }
}

function statsOf(client: ReturnType<IAgoraRTC['createClient']>, publisherUid: UID) {
  const video = client.getRemoteVideoStats()[String(publisherUid)]
  return {
    width: video?.receiveResolutionWidth || undefined,
    height: video?.receiveResolutionHeight || undefined,
    fps: video?.receiveFrameRate,
    kbps: video && Math.round(video.receiveBitrate / 1000),
    rttMs: client.getRTCStats().RTT,
  }
}
