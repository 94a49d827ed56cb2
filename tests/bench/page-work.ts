import type { Page } from '@playwright/test'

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

const ANSWER_MS = 400

/**
 * How many answers of the server the user waits for, one after another, until something is done.
 * Each takes so long here that it outweighs the work.
 */
export async function countWaits(page: Page, act: () => Promise<void>): Promise<number> {
  const devtools = await page.context().newCDPSession(page)
  const line = { offline: false, latency: ANSWER_MS, downloadThroughput: -1, uploadThroughput: -1 }
  await devtools.send('Network.enable')
  await devtools.send('Network.emulateNetworkConditions', line)
  const begin = performance.now()
  await act()
  const waits = (performance.now() - begin) / ANSWER_MS
  await devtools.send('Network.emulateNetworkConditions', { ...line, latency: 0 })
  await devtools.detach()
  return waits
}
