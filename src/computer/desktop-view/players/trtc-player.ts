import type TRTC from 'trtc-sdk-v5'
import { errorText } from '@/foundation/async/error-text'
import type { LiveViewMedia } from '../desktop-api'
import type { LiveViewPlayer, PlayerCallbacks } from './live-view-player'

type TrtcMedia = Extract<LiveViewMedia, { provider: 'trtc' }>
type TrtcSdk = typeof TRTC

/** Watches the publisher's video, without its sound and without anybody else's. */
export async function startDesktopTrtcPlayer(
  { sdkAppId, userId, userSig, roomId, publisherUserId }: TrtcMedia,
  view: HTMLElement,
  { onState, onStats }: PlayerCallbacks,
  loadSdk: () => Promise<TrtcSdk> = async () => (await import('trtc-sdk-v5')).default,
): Promise<LiveViewPlayer> {
  const sdk = await loadSdk()
  const client = sdk.create()
  const { EVENT, TYPE } = sdk
  let isStopped = false
  let isPlaying = false
  const report: typeof onState = (phase, detail) => {
    if (isStopped) return
    isPlaying = phase === 'playing'
    onState(phase, detail)
  }

  client.on(EVENT.REMOTE_VIDEO_AVAILABLE, async ({ userId: sender, streamType }) => {
    if (sender !== publisherUserId) return
    try {
      const option = { fillMode: 'contain' } as const
      await client.startRemoteVideo({ userId: sender, streamType, view, option })
      report('playing')
    } catch (error) {
      report('error', `startRemoteVideo: ${errorText(error)}`)
    }
  })
  client.on(EVENT.REMOTE_VIDEO_UNAVAILABLE, ({ userId: sender }) => {
    if (sender === publisherUserId) report('waiting')
  })
  client.on(EVENT.KICKED_OUT, ({ reason }) => report('error', `kicked out: ${reason}`))
  client.on(EVENT.ERROR, (error) => report('error', errorText(error)))
  client.on(EVENT.STATISTICS, ({ rtt: rttMs, remoteStatistics }) => {
    const sender = remoteStatistics.find((known) => known.userId === publisherUserId)
    const video = sender?.video[0]
    if (!video || isStopped) return
    const { width, height, frameRate: fps, bitrate: kbps } = video
    onStats?.({ width, height, fps, kbps, rttMs })
  })

  report('joining')
  try {
    await client.enterRoom({
      sdkAppId,
      userId,
      userSig,
      strRoomId: roomId,
      scene: TYPE.SCENE_LIVE,
      role: TYPE.ROLE_AUDIENCE,
      autoReceiveAudio: false,
    })
  } catch (error) {
    isStopped = true
    client.destroy()
    throw error
  }
  if (!isPlaying) report('waiting')

  return {
    async stop() {
      if (isStopped) return
      isStopped = true
      await client.exitRoom().catch(() => undefined)
      client.destroy()
    },
  }
}
