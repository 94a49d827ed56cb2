import type { Browser, Locator, Page } from '@playwright/test'
import { leaveChat, openChat } from './chat-use'
import { watchWork } from './page-work'
import { openPeer } from './peers/peer-page'
import { LONG_CHAT, longChatTexts } from './planted-state'
import type { Result } from './result'

/** Scrolling back through 2,000 messages to the first one, beside what a well-kept list needs for it. */
export async function measureScrolling(browser: Browser, page: Page): Promise<Result[]> {
  const peer = await openPeer(browser, 'virtuoso-chat')
  await peer.evaluate(
    (texts) => (window as unknown as { showChat(texts: string[]): void }).showChat(texts),
    longChatTexts(),
  )
  const best = await scrollBack(peer, peer.locator('[data-virtuoso-scroller]'))
  await peer.close()

  await openChat(page, LONG_CHAT)
  const ours = await scrollBack(page, page.locator('.m-message-list'))
  await leaveChat(page)
  return [
    {
      what: 'Scrolling back 2,000 messages, beside a list',
      measured: ours.work / best.work,
      unit: '×',
      limit: 1,
    },
    { what: 'Longest task meanwhile', measured: ours.longestTask, unit: 'ms', limit: 50 },
    { what: 'Elements on the page then', measured: ours.elements, unit: '', limit: 3000 },
  ]
}

async function scrollBack(page: Page, list: Locator) {
  await page.getByText('was answer 2000.').waitFor()
  const worked = await watchWork(page)
  const measured = await list.evaluate(async (element) => {
    const tasks = [0]
    const observer = new PerformanceObserver((entries) => {
      tasks.push(...entries.getEntries().map(({ duration }) => duration))
    })
    observer.observe({ type: 'longtask' })
    let elements = 0
    while (element.scrollTop > 0 || !element.textContent.includes('was answer 2.')) {
      element.scrollTop -= 900
      await new Promise(requestAnimationFrame)
      elements = Math.max(elements, document.querySelectorAll('*').length)
    }
    observer.disconnect()
    return { elements, longestTask: Math.max(...tasks) }
  })
  return { ...measured, work: await worked() }
}
