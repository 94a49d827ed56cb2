import { writeDataTextFile } from '@/vault/files/data-text-files'
import { describeFrame, type FrameCensus, heapUse, iframeCensus, newBootId } from './page-facts'

/*
 * A phone that runs out of memory ends the app without a word. So the page notes now and then what
 * it holds, and keeps the last notes in a file that outlives it.
 */

const WEBCONTENT_PROBE_RING_SIZE = 40
const PROBE_FILE = 'diagnostics/webcontent-probe.json'
const NOTE = `Ring buffer of WebContentProbe censuses. After jetsam, copy app Data/${PROBE_FILE}`
const WRITE_DELAY_MS = 400
const TICK_MS = 15_000

type CensusReason = 'boot' | 'tick' | 'visible' | 'hidden' | 'pagehide' | `iframe-added:${string}`

/** Soon after these the app may be gone. */
const WRITTEN_AT_ONCE: readonly CensusReason[] = ['boot', 'visible', 'pagehide']

interface CensusEvent extends Omit<FrameCensus, 'count'> {
  at: string
  reason: CensusReason
  bootId: string | undefined
  usedMb: number | null
  iframeCount: number
  estimatedWebContentProcesses: number
}

const events: CensusEvent[] = []
let delayedWrite: ReturnType<typeof setTimeout> | undefined

/** Of the installed probe. */
let bootId: string | undefined

const log = (event: string, details: object) => console.warn(`[WebContentProbe] ${event}`, details)

export function runWebContentCensus(reason: CensusReason): void {
  const { count, ...frames } = iframeCensus()
  const facts = {
    ...frames,
    usedMb: heapUse().usedMb,
    iframeCount: count,
    estimatedWebContentProcesses: 1 + count,
  }
  events.push({ at: new Date().toISOString(), reason, bootId, ...facts })
  if (events.length > WEBCONTENT_PROBE_RING_SIZE) events.shift()
  log('census', { reason, mainDocument: 1, ...facts })

  delayedWrite ??= setTimeout(() => {
    delayedWrite = undefined
    void writeEvents()
  }, WRITE_DELAY_MS)
  if (WRITTEN_AT_ONCE.includes(reason)) void writeEvents()
}

async function writeEvents(): Promise<void> {
  const updatedAt = new Date().toISOString()
  const content = { updatedAt, bootId: bootId ?? '', note: NOTE, events }
  try {
    await writeDataTextFile(PROBE_FILE, JSON.stringify(content, null, 2))
  } catch (error) {
    console.warn('[WebContentProbe] persist failed', error)
  }
}

/** Follows the frames of the page. Returns the way to stop. */
export function installWebContentProbe(): () => void {
  if (bootId || typeof document === 'undefined') return () => {}
  bootId = newBootId()

  const observer = new MutationObserver((changes) => {
    for (const { addedNodes, removedNodes } of changes) {
      for (const frame of framesIn(addedNodes)) {
        const description = describeFrame(frame)
        log('iframe added', description)
        runWebContentCensus(`iframe-added:${description.kind}`)
      }
      for (const frame of framesIn(removedNodes)) log('iframe removed', describeFrame(frame))
    }
  })
  observer.observe(document, { childList: true, subtree: true })
  log('installed', { bootId, path: PROBE_FILE })
  runWebContentCensus('boot')

  const ticks = setInterval(() => runWebContentCensus('tick'), TICK_MS)
  const stop = new AbortController()
  const noteVisibility = () => runWebContentCensus(document.hidden ? 'hidden' : 'visible')
  document.addEventListener('visibilitychange', noteVisibility, stop)
  window.addEventListener('pagehide', () => runWebContentCensus('pagehide'), stop)

  return () => {
    bootId = undefined
    observer.disconnect()
    clearInterval(ticks)
    stop.abort()
    clearTimeout(delayedWrite)
    delayedWrite = undefined
  }
}

const framesIn = (nodes: NodeList): HTMLIFrameElement[] =>
  [...nodes].flatMap((node) => {
    if (node instanceof HTMLIFrameElement) return node
    return node instanceof Element ? [...node.querySelectorAll('iframe')] : []
  })
