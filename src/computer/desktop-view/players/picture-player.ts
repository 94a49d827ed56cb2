import { asText, finiteNumber, isRecord, parseJson } from '@/foundation/values/json-values'
import type { LiveViewMedia } from '../desktop-api'
import type { LiveViewPlayer, PlayerCallbacks } from './live-view-player'

type PictureMedia = Extract<LiveViewMedia, { provider: 'pictures' }>

const STATS_MS = 2000
/** After so long without a picture, the user should know that it is old. */
const STALE_MS = 3000

/** Safari holds pictures back, perhaps for good, unless it is told a pace. */
const FRAMES_PER_SECOND = 30

/** Draws the screen that the local server sends as drawings, and plays that as a video service would. */
export async function startPicturePlayer(
  { url }: PictureMedia,
  element: HTMLElement,
  { onState, onStats }: PlayerCallbacks,
): Promise<LiveViewPlayer> {
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d')
  const video = Object.assign(document.createElement('video'), {
    muted: true,
    playsInline: true,
    autoplay: true,
  })
  const socket = new WebSocket(url)
  let isStopped = false
  let stale: ReturnType<typeof setTimeout> | undefined
  const counted = { frames: 0, bytes: 0 }
  let rttMs: number | undefined

  async function draw(svg: string): Promise<void> {
    const picture = new Image()
    picture.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
    await picture.decode()
    if (isStopped) return
    if (!video.srcObject) {
      canvas.width = picture.naturalWidth
      canvas.height = picture.naturalHeight
      video.srcObject = canvas.captureStream(FRAMES_PER_SECOND)
      element.append(video)
    }
    context?.drawImage(picture, 0, 0)
    await video.play().catch(() => undefined)
    if (isStopped) return
    onState('playing')
    clearTimeout(stale)
    stale = setTimeout(() => onState('waiting'), STALE_MS)
  }

  onState('joining')
  socket.onopen = () => isStopped || onState('waiting')
  socket.onmessage = ({ data }) => {
    const frame = parseJson(String(data))
    if (!isRecord(frame)) return
    if (frame.t === 'ping') rttMs = Date.now() - (finiteNumber(frame.at) ?? Date.now())
    const svg = asText(frame.svg)
    if (!svg) return
    counted.frames += 1
    counted.bytes += svg.length
    void draw(svg).catch(() => undefined)
  }
  socket.onclose = () => {
    if (isStopped) return
    stop()
    onState('error', 'disconnected')
  }

  const timer = setInterval(() => {
    if (socket.readyState !== WebSocket.OPEN) return
    socket.send(JSON.stringify({ t: 'ping', at: Date.now() }))
    const seconds = STATS_MS / 1000
    onStats?.({
      width: canvas.width,
      height: canvas.height,
      fps: Math.round(counted.frames / seconds),
      kbps: (counted.bytes * 8) / 1000 / seconds,
      rttMs,
    })
    Object.assign(counted, { frames: 0, bytes: 0 })
  }, STATS_MS)

  function stop(): void {
    isStopped = true
    clearInterval(timer)
    clearTimeout(stale)
    socket.close()
    video.remove()
  }
  return { stop: async () => stop() }
}
