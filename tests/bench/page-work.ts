import type { Page, Request } from '@playwright/test'

export const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }

/** Ends within a frame of the text's arrival; locators look again only after half a second. */
export async function untilShown(page: Page, text: string): Promise<void> {
  await page.waitForFunction(
    (wanted) => document.querySelector('#root')?.textContent?.includes(wanted),
    text,
  )
}

/**
 * Starts a watch that tells for how many milliseconds a processor has worked for the page. Other
 * programs on the machine change the time that something takes, but hardly this.
 */
export async function watchWork(page: Page): Promise<() => Promise<number>> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const worked = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) * 1000
  }
  const before = await worked()
  return async () => {
    const after = await worked()
    await devtools.detach()
    return after - before
  }
}

export async function workFor(page: Page, act: () => Promise<void>): Promise<number> {
  const worked = await watchWork(page)
  await act()
  return worked()
}

/**
 * How long the page could not answer the user, at most: the longest task of its main thread, in
 * milliseconds of a processor, so that other programs on the machine hardly change it. The browser clears
 * away the garbage of all its work in one go, by chance in this task or that: it doesn't count.
 */
export async function longestTaskOf(page: Page, act: () => Promise<void>): Promise<number> {
  const browser = page.context().browser()
  if (!browser) throw new Error('The page has no browser.')
  await browser.startTracing(page, { categories: ['toplevel', 'devtools.timeline', 'v8'] })
  let trace: Buffer
  try {
    await act()
  } finally {
    trace = await browser.stopTracing()
  }
  const { traceEvents } = JSON.parse(trace.toString()) as { traceEvents: TraceEvent[] }
  const threadOf = ({ pid, tid }: TraceEvent) => `${pid} ${tid}`
  const pages = traceEvents.filter(({ args }) => args.name === 'CrRendererMain').map(threadOf)
  // Other pages that are open do next to nothing meanwhile.
  const inPage = traceEvents.filter((event) => pages.includes(threadOf(event)))
  const tasks = inPage.filter(({ name }) => name === 'ThreadControllerImpl::RunTask')
  const clearings = inPage.filter(({ name }) => name === 'MajorGC')
  const ownWork = (task: TraceEvent) =>
    clearings
      .filter((it) => threadOf(it) === threadOf(task) && it.ts >= task.ts && it.ts < endOf(task))
      .reduce((work, { tdur = 0 }) => work - tdur, task.tdur ?? 0)
  return Math.max(...tasks.map((task) => ownWork(task) / 1000))
}

const endOf = ({ ts, dur = 0 }: TraceEvent) => ts + dur

interface TraceEvent {
  name: string
  pid: number
  tid: number
  /** In microseconds of the clock. */
  ts: number
  dur?: number
  /** In microseconds of a processor. */
  tdur?: number
  args: { name?: string }
}

const ANSWER_MS = 1000

/**
 * How many answers of the server the user waits for, one after another, until something is done. Each takes
 * so long here that it differs from what the browser holds already.
 */
export async function countWaits(page: Page, act: () => Promise<void>): Promise<number> {
  const devtools = await page.context().newCDPSession(page)
  const line = { offline: false, latency: ANSWER_MS, downloadThroughput: -1, uploadThroughput: -1 }
  await devtools.send('Network.enable')
  await devtools.send('Network.emulateNetworkConditions', line)
  let waits = 0
  const asked = new Map<Request, { at: number; after: number }>()
  const onRequest = (request: Request) => {
    asked.set(request, { at: performance.now(), after: waits })
  }
  const onAnswer = (request: Request) => {
    const { at, after } = asked.get(request) ?? { at: Number.POSITIVE_INFINITY, after: 0 }
    if (performance.now() - at > 0.9 * ANSWER_MS) waits = Math.max(waits, after + 1)
  }
  page.on('request', onRequest)
  page.on('requestfinished', onAnswer)
  await act()
  page.off('request', onRequest)
  page.off('requestfinished', onAnswer)
  await devtools.send('Network.emulateNetworkConditions', { ...line, latency: 0 })
  await devtools.detach()
  return waits
}
