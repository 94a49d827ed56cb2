import type { ServerResponse } from 'node:http'
import { setTimeout as delay } from 'node:timers/promises'
import type { Browser, Page } from '@playwright/test'
import { startTestEndpoint } from '../../server/model/test-endpoint'
import { startTestServer } from '../../server/test-server'
import { button, signIn, write } from '../orbel-app'
import { longestTaskOf, PHONE, watchWork } from './page-work'
import { openPeer } from './peers/peer-page'
import { median, type Result } from './result'

const REPLIES = 3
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

/**
 * Whether the page has an ear for the user while such a reply is formatted, and what that costs: beside a
 * renderer that does it in one go. A slow machine takes longer for both. A browser that is told to be four
 * times as slow tells less: the same work then takes it up to seven times as long.
 */
export async function measureLongReply(browser: Browser): Promise<Result[]> {
  const endpoint = await startTestEndpoint()
  const model = { url: endpoint.url, key: '', name: 'long' }
  const server = await startTestServer({ pages: 'built', model })
  const page = await browser.newPage({ ...PHONE, baseURL: server.url })
  const peer = await openPeer(browser, 'markdown-reply')
  const ask = async () => {
    endpoint.answers.push(writeReply)
    await write(page, 'Tell me about the way')
    await button(page, 'Stop generation').waitFor()
  }
  const ours: Formatting[] = []
  const peers: Formatting[] = []
  try {
    await signIn(page)
    await button(page, 'New chat').first().tap()
    // With the first one comes what typesets formulas.
    await ask()
    await page.evaluate(untilFormatted)
    for (let n = 0; n < REPLIES; n++) {
      // Not measured: what finds and presses the buttons here works in the page, too.
      await ask()
      ours.push(await watch(page, () => page.evaluate(untilFormatted)))
      peers.push(await watch(peer, () => peer.evaluate(formatInOneGo, REPLY)))
    }
  } finally {
    await page.close()
    await peer.close()
    await server.stop()
    endpoint.stop()
  }
  const share = (of: (formatting: Formatting) => number) =>
    median(ours.map(of)) / median(peers.map(of))
  return [
    {
      what: 'Longest task with 100 KB, vs. all at once',
      measured: 100 * share(({ longestTask }) => longestTask),
      unit: '%',
      limit: 9,
    },
    {
      what: 'Work to format them, vs. all at once',
      measured: share(({ work }) => work),
      unit: '×',
      limit: 4,
    },
  ]
}

interface Formatting {
  longestTask: number
  work: number
}

async function watch(page: Page, format: () => Promise<void>): Promise<Formatting> {
  const worked = await watchWork(page)
  const longestTask = await longestTaskOf(page, format)
  return { longestTask, work: await worked() }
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

/** Until a reply has ended and no part of it is shown as it was written any more. */
async function untilFormatted(): Promise<void> {
  for (;;) {
    await new Promise(requestAnimationFrame)
    if (document.querySelector('[aria-label="Stop generation"]')) continue
    const reply = [...document.querySelectorAll('.m-message.is-assistant')].at(-1)
    if (reply?.querySelector('table') && !reply.querySelector('.m-plain-text')) return
  }
}

async function formatInOneGo(text: string): Promise<void> {
  ;(window as unknown as { showReply(text: string): void }).showReply(text)
  while (!document.querySelector('table')) await new Promise(requestAnimationFrame)
}
