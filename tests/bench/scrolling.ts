import type { Browser, BrowserContextOptions, Page } from '@playwright/test'
import { signIn } from '../orbel-app'
import { openChat } from './chat-use'
import { usedMemory } from './memory'
import { longestTaskOf, watchWork } from './page-work'
import { openPeer } from './peers/peer-page'
import { LONG_CHAT, longChatTexts } from './planted-state'
import type { Result } from './result'

const ROUNDS = 2
const NEWEST = 'was answer 2000.'
/** For so long after a sign-in, the app looks through all chats and notes, and loads its other screens. */
const START_MS = 5000

/**
 * Scrolling back through 2,000 messages to the first one, beside a well-kept list that shows the same
 * texts with react-markdown. That list holds all texts from the beginning and draws nothing else. Ours
 * fetches and stores them on the way, and gives each its face, its time and what can be done with it.
 */
export async function measureScrolling(
  browser: Browser,
  phone: BrowserContextOptions,
): Promise<Result[]> {
  const ours: Passage[] = []
  const peers: Passage[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const peer = await openPeer(browser, 'virtuoso-chat')
    await peer.evaluate(
      (texts) => (window as unknown as { showChat(texts: string[]): void }).showChat(texts),
      longChatTexts(),
    )
    peers.push(await scrollBack(peer, '[data-virtuoso-scroller]'))
    await peer.close()

    // One who has not seen the chat on this device.
    const page = await browser.newPage(phone)
    await signIn(page)
    await openChat(page, LONG_CHAT)
    await page.waitForTimeout(START_MS)
    ours.push(await scrollBack(page, '.m-message-list'))
    await page.close()
  }
  const least = (of: (passage: Passage) => number, passages = ours) => Math.min(...passages.map(of))
  return [
    {
      what: 'Scrolling back 2,000 messages, beside a list',
      measured: least(({ work }) => work) / least(({ work }) => work, peers),
      unit: '×',
      // For all that ours does besides.
      limit: 1.2,
    },
    {
      what: 'Longest task meanwhile',
      measured: least(({ longestTask }) => longestTask),
      unit: 'ms',
      limit: 50,
    },
    {
      what: 'Memory that it takes',
      measured: least(({ memory }) => memory),
      unit: 'MB',
      limit: 10,
    },
    {
      what: 'Elements on the page then',
      measured: least(({ elements }) => elements),
      unit: '',
      limit: 1500,
    },
  ]
}

interface Passage {
  work: number
  longestTask: number
  memory: number
  elements: number
}

async function scrollBack(page: Page, list: string): Promise<Passage> {
  await page.getByText(NEWEST).waitFor()
  // A phone has no mouse, for which the browser looks with every frame what has come to lie below it.
  await page.mouse.move(-1, -1)
  const before = await usedMemory(page)
  const worked = await watchWork(page)
  let elements = 0
  const longestTask = await longestTaskOf(page, async () => {
    elements = await page.locator(list).evaluate(async (element) => {
      let most = 0
      while (element.scrollTop > 0 || !element.textContent.includes('was answer 2.')) {
        element.scrollTop -= 900
        await new Promise(requestAnimationFrame)
        most = Math.max(most, document.querySelectorAll('*').length)
      }
      return most
    })
  })
  const work = await worked()
  return { work, longestTask, elements, memory: (await usedMemory(page)) - before }
}
