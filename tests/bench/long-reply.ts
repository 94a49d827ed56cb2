import type { ServerResponse } from 'node:http'
import { setTimeout as delay } from 'node:timers/promises'
import type { Browser } from '@playwright/test'
import { startTestEndpoint } from '../../server/model/test-endpoint'
import { startTestServer } from '../../server/test-server'
import { button, signIn, write } from '../orbel-app'
import { longestTaskOf, PHONE } from './page-work'
import { median, type Result } from './result'

const REPLIES = 3
const SLOW_PHONE = 4
const PIECES = 200
const PIECE_MS = 10

const SECTION = `## A stage of the way

The path follows the river for a while, crosses it on a *narrow* footbridge and climbs through an old
**beech wood**. With \`pace\` $v$ and distance $d$ it takes $t = d / v$, and with rests

$$
t = \\frac{d}{v} + \\sum_{i=1}^{n} r_i
$$

1. Fill the bottles at the chapel.
2. Turn left at the second cairn.

| Place | Distance | Climb |
| --- | ---: | ---: |
| Chapel | 3 km | 120 m |
| Cairn | 9 km | 420 m |

\`\`\`ts
export function arrival(start: Date, hours: number): Date {
  return new Date(start.getTime() + hours * 3_600_000)
}
\`\`\`

`
const REPLY = SECTION.repeat(Math.ceil(100_000 / SECTION.length))

/** Whether the page has an ear for the user while such a reply ends, and how soon all of it is formatted. */
export async function measureLongReply(browser: Browser): Promise<Result[]> {
  const endpoint = await startTestEndpoint()
  const model = { url: endpoint.url, key: '', name: 'long' }
  const server = await startTestServer({ pages: 'built', model })
  const page = await browser.newPage({ ...PHONE, baseURL: server.url })
  let formatted = Number.POSITIVE_INFINITY
  const ask = async () => {
    endpoint.answers.push(writeReply)
    await write(page, 'Tell me about the way')
    await button(page, 'Stop generation').waitFor()
  }
  const receive = async () => {
    formatted = Math.min(formatted, await page.evaluate(timeToFormat))
  }
  const longestTask = async () => {
    const longest: number[] = []
    for (let n = 0; n < REPLIES; n++) {
      // Not measured: what finds and presses the buttons here works in the page, too.
      await ask()
      longest.push(await longestTaskOf(page, receive))
    }
    return median(longest)
  }
  try {
    await signIn(page)
    await button(page, 'New chat').first().tap()
    // With the first one comes what typesets formulas.
    await ask()
    await receive()
    const longest = await longestTask()
    const devtools = await page.context().newCDPSession(page)
    const whole = formatted
    await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOW_PHONE })
    const longestSlow = await longestTask()
    return [
      { what: 'Longest task with a reply of 100 KB', measured: longest, unit: 'ms', limit: 50 },
      {
        what: 'The same with a processor slowed 4 times',
        measured: longestSlow,
        unit: 'ms',
        limit: 150,
      },
      { what: 'All of it formatted after its end', measured: whole, unit: 'ms', limit: 2_000 },
    ]
  } finally {
    await page.close()
    await server.stop()
    endpoint.stop()
  }
}

async function writeReply(response: ServerResponse): Promise<void> {
  const event = (delta: object, finish_reason: string | null = null) =>
    response.write(`data: ${JSON.stringify({ choices: [{ index: 0, delta, finish_reason }] })}\n\n`)
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  const size = Math.ceil(REPLY.length / PIECES)
  for (let from = 0; from < REPLY.length; from += size) {
    event({ content: REPLY.slice(from, from + size) })
    await delay(PIECE_MS)
  }
  event({}, 'stop')
  response.end('data: [DONE]\n\n')
}

/** From the end of a reply until no part of it is shown as it was written any more. */
async function timeToFormat(): Promise<number> {
  while (document.querySelector('[aria-label="Stop generation"]')) {
    await new Promise(requestAnimationFrame)
  }
  const begin = performance.now()
  for (;;) {
    await new Promise(requestAnimationFrame)
    const reply = [...document.querySelectorAll('.m-message.is-assistant')].at(-1)
    const isFormatted = reply?.querySelector('table') && !reply.querySelector('.m-plain-text')
    if (isFormatted) return performance.now() - begin
  }
}
