import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import '@/foundation/styles/index.css'
import { Row } from './Row'

test('a tap anywhere on a switch row toggles it, except on the control at its end', async () => {
  const toggle = vi.fn()
  const explain = vi.fn()
  const why = (
    <button type="button" onClick={explain}>
      Why?
    </button>
  )
  const { container } = await render(
    <Row title="Sync" checked={false} onClick={toggle} end={why} />,
  )
  const tap = (selector: string) => {
    const box = container.querySelector(selector)?.getBoundingClientRect() ?? new DOMRect()
    const hit = document.elementFromPoint(box.x + box.width / 2, box.y + box.height / 2)
    ;(hit as HTMLElement).click()
  }
  tap('.m-row-title')
  tap('.m-switch')
  expect(toggle).toHaveBeenCalledTimes(2)
  tap('.m-row-end button')
  expect(toggle).toHaveBeenCalledTimes(2)
  expect(explain).toHaveBeenCalledOnce()
})
