import { beforeEach, expect, it, vi } from 'vitest'
import { startDesktopAgoraPlayer } from './agora-player'
import { startDesktopTrtcPlayer } from './trtc-player'

/** A video service of which only its events are real. */
class FakeService {
  readonly handlers = new Map<string, (...told: never[]) => unknown>()
  readonly calls: string[] = []
  on = (name: string, handler: (...told: never[]) => unknown) => this.handlers.set(name, handler)
  tell = async (name: string, ...told: unknown[]) => this.handlers.get(name)?.(...(told as never[]))
  note = (name: string) => async () => void this.calls.push(name)
}

let service: FakeService
let phases: string[]
const onState = (phase: string, detail?: string) => phases.push(detail ?? phase)
const element = {} as HTMLElement

beforeEach(() => {
  service = new FakeService()
  phases = []
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

const agora = { provider: 'agora', appId: 'a', channel: 'c', token: 't', uid: 1 } as const
const trtc = { provider: 'trtc', sdkAppId: 1, userId: 'u', userSig: 's', roomId: 'r' } as const

async function watchAgora() {
  const play = () => service.calls.push('play')
  const client = {
    on: service.on,
    setClientRole: service.note('audience'),
    join: service.note('join'),
    leave: service.note('leave'),
    subscribe: async () => ({ play }),
  }
  const sdk = { setLogLevel() {}, createClient: () => client }
  const media = { ...agora, publisherUid: 7 }
  return startDesktopAgoraPlayer(media, element, { onState }, async () => sdk as never)
}

async function watchTrtc() {
  const client = {
    on: service.on,
    enterRoom: service.note('join'),
    exitRoom: service.note('leave'),
    destroy: () => {},
    startRemoteVideo: service.note('play'),
  }
  const names = { get: (_: object, name: string) => name }
  const sdk = { create: () => client, EVENT: new Proxy({}, names), TYPE: new Proxy({}, names) }
  const media = { ...trtc, publisherUserId: '7' }
  return startDesktopTrtcPlayer(media, element, { onState }, async () => sdk as never)
}

const agoraUser = (uid: number | string) => [{ uid }, 'video']
const trtcUser = (userId: string) => [{ userId, streamType: 'main' }]

it.each([
  ['agora', watchAgora, 'user-published', agoraUser(8), agoraUser('7'), 'user-unpublished'],
  [
    'trtc',
    watchTrtc,
    'REMOTE_VIDEO_AVAILABLE',
    trtcUser('8'),
    trtcUser('7'),
    'REMOTE_VIDEO_UNAVAILABLE',
  ],
] as const)(
  '%s: shows the publisher alone, leaves once, and says nothing afterwards',
  async (_, watch, appears, stranger, publisher, goes) => {
    const player = await watch()
    expect(phases).toEqual(['joining', 'waiting'])
    await service.tell(appears, ...stranger)
    await service.tell(goes, ...stranger)
    expect(service.calls).not.toContain('play')
    await service.tell(appears, ...publisher)
    await service.tell(goes, ...publisher)
    expect(phases).toEqual(['joining', 'waiting', 'playing', 'waiting'])

    await Promise.all([player.stop(), player.stop()])
    expect(service.calls.filter((call) => call === 'leave')).toHaveLength(1)
    await service.tell(appears, ...publisher)
    expect(phases).toHaveLength(4)
  },
)
