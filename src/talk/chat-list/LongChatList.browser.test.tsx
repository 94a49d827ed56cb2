import { useRef } from 'react'
import { expect, it } from 'vitest'
import { render } from 'vitest-browser-react'
import { LongChatList } from './LongChatList'

const CHATS = Array.from({ length: 3000 }, (_, index) => `Chat ${index + 1}`)

function Page() {
  const scroller = useRef<HTMLDivElement>(null)
  return (
    <div ref={scroller} data-testid="page" style={{ height: 600, overflow: 'auto' }}>
      <LongChatList chats={CHATS} scroller={scroller}>
        {(chats) => chats.map((title) => <li key={title}>{title}</li>)}
      </LongChatList>
    </div>
  )
}

it('draws what is near the window, wherever in thousands of chats that is', async () => {
  const screen = await render(<Page />)
  await expect.element(screen.getByText('Chat 1', { exact: true })).toBeVisible()
  const page = screen.getByTestId('page').element()
  page.scrollTop = page.scrollHeight
  await expect.element(screen.getByText('Chat 3000', { exact: true })).toBeVisible()
  await expect.element(screen.getByText('Chat 1', { exact: true })).not.toBeInTheDocument()
  expect(screen.getByRole('listitem').elements().length).toBeLessThan(300)
})
