import type { AddressInfo } from 'node:net'
import { createServer } from 'node:net'
import { type Browser, eventually, PATIENCE_MS, type Place, type Point } from './browser'
import { Programs } from './programs'

/** WebKit, which all browsers of iPhones are, as GTK's small browser has it. */
export async function startWebKit(width: number, height: number): Promise<Browser> {
  const programs = new Programs()
  try {
    const screen = ['-displayfd', '1', '-screen', '0', '1280x1024x24', '-nolisten', 'tcp']
    const DISPLAY = `:${await programs.start('Xvfb', screen, {}, /^(\d+)\n/m)}`
    // Without a window manager no window has the focus, and no page hears a key.
    await programs.start('openbox', [], { DISPLAY })
    const port = await freePort()
    const env = { DISPLAY, LIBGL_ALWAYS_SOFTWARE: '1' }
    await programs.start('WebKitWebDriver', [`--port=${port}`], env)
    const driver = `http://127.0.0.1:${port}`
    await eventually(
      () => fetch(`${driver}/status`).catch(() => null),
      () => 'WebKitWebDriver does not answer',
    )
    const { sessionId } = (await send(`${driver}/session`, {
      capabilities: { alwaysMatch: { pageLoadStrategy: 'none' } },
    })) as { sessionId: string }
    const session = `${driver}/session/${sessionId}`
    await send(`${session}/window/rect`, { width, height })
    return browserOf(session, () => programs.end())
  } catch (error) {
    await programs.end()
    throw error
  }
}

/** A question to a page that is just being left is never answered. Whoever looks for something asks again. */
const ANSWER_MS = 5_000

const FRAME = `
  const frame = document.querySelector('iframe')
  const { left, top } = frame?.getBoundingClientRect() ?? {}
  return frame && [frame, Math.round(left), Math.round(top)]`

function browserOf(session: string, endPrograms: () => Promise<void>): Browser {
  const execute = (script: string) =>
    send(`${session}/execute/sync`, { script, args: [] }, ANSWER_MS)

  /** Resolves to where the frame begins in the page. */
  async function go(place: Place): Promise<Point> {
    await send(`${session}/frame`, { id: null }, ANSWER_MS)
    const corner = { x: 0, y: 0 }
    while (place === 'innermost frame') {
      const found = (await execute(FRAME)) as [frame: unknown, x: number, y: number] | null
      if (!found) break
      const [id, x, y] = found
      corner.x += x
      corner.y += y
      await send(`${session}/frame`, { id })
    }
    return corner
  }

  return {
    open: async (url) => void (await send(`${session}/url`, { url })),
    goBack: async () => void (await send(`${session}/back`, {})),
    async run(script, place) {
      await go(place)
      return execute(script)
    },
    async act(actions, place) {
      const corner = await go(place)
      // This driver takes every point for one of the page.
      const inPage = ({ x, y, ...action }: Partial<Point>) =>
        x === undefined || y === undefined
          ? action
          : { ...action, x: x + corner.x, y: y + corner.y }
      const sources = actions.map((source) => ({ ...source, actions: source.actions.map(inPage) }))
      await send(`${session}/actions`, { actions: sources })
    },
    picture: async () => String(await send(`${session}/screenshot`)),
    async end() {
      const signal = AbortSignal.timeout(PATIENCE_MS)
      await fetch(session, { method: 'DELETE', signal }).catch(() => {})
      await endPrograms()
    },
  }
}

async function send(url: string, body?: object, patienceMs = PATIENCE_MS): Promise<unknown> {
  const method = body ? 'POST' : 'GET'
  const signal = AbortSignal.timeout(patienceMs)
  const answer = await fetch(url, { method, body: JSON.stringify(body), signal })
  const { value } = (await answer.json()) as { value: unknown }
  if (!answer.ok) throw new Error(`${url}: ${JSON.stringify(value)}`)
  return value
}

function freePort(): Promise<number> {
  return new Promise((resolve) => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      const { port } = server.address() as AddressInfo
      server.close(() => resolve(port))
    })
  })
}
