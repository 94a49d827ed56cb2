import { on, once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import WebSocket from 'ws'
import { type Browser, PATIENCE_MS, type Place } from './browser'
import { Programs } from './programs'

/** Without them Firefox would load pages and updates of its own. */
const SETTINGS = 'user_pref("remote.prefs.recommended", true);\n'

export async function startFirefox(width: number, height: number): Promise<Browser> {
  const programs = new Programs()
  try {
    writeFileSync(join(programs.home, 'user.js'), SETTINGS)
    const options = ['--headless', '--no-remote', '--remote-debugging-port=0']
    const profile = ['--profile', programs.home, `--width=${width}`, `--height=${height}`]
    const ready = /WebDriver BiDi listening on (ws:\S+)\s/
    const address = await programs.start('firefox-esr', [...options, ...profile], {}, ready)
    const send = await connect(`${address}/session`)
    await send('session.new', { capabilities: {} })
    // In the first tab the address field has the focus.
    const tab = (await send('browsingContext.create', { type: 'tab' })) as Context
    return browserOf(send, tab.context, () => programs.end())
  } catch (error) {
    await programs.end()
    throw error
  }
}

type Send = (method: string, params: object) => Promise<unknown>

interface Context {
  context: string
  children: Context[]
}

function browserOf(send: Send, tab: string, end: () => Promise<void>): Browser {
  async function contextOf(place: Place): Promise<string> {
    const tree = (await send('browsingContext.getTree', { root: tab })) as { contexts: Context[] }
    let found = tree.contexts[0]
    while (place === 'innermost frame' && found?.children[0]) found = found.children[0]
    return found?.context ?? tab
  }

  return {
    async open(url) {
      await send('browsingContext.navigate', { context: tab, url, wait: 'none' })
    },
    async goBack() {
      await send('browsingContext.traverseHistory', { context: tab, delta: -1 })
    },
    async run(script, place) {
      const answer = (await send('script.evaluate', {
        expression: `JSON.stringify((() => { ${script} })() ?? null)`,
        target: { context: await contextOf(place) },
        awaitPromise: false,
      })) as { result?: { value: string } }
      if (!answer.result) throw new Error(JSON.stringify(answer))
      return JSON.parse(answer.result.value)
    },
    async act(actions, place) {
      await send('input.performActions', { context: await contextOf(place), actions })
    },
    async picture() {
      const picture = await send('browsingContext.captureScreenshot', { context: tab })
      return (picture as { data: string }).data
    },
    end,
  }
}

interface Answer {
  id?: number
  result?: unknown
  message?: string
}

async function connect(url: string): Promise<Send> {
  const socket = new WebSocket(url)
  await once(socket, 'open')
  let count = 0
  return async (method, params) => {
    const id = ++count
    socket.send(JSON.stringify({ id, method, params }))
    const signal = AbortSignal.timeout(PATIENCE_MS)
    for await (const [data] of on(socket, 'message', { signal })) {
      const { id: answered, result, message }: Answer = JSON.parse(String(data))
      if (answered !== id) continue
      if (!result) throw new Error(`${method}: ${message}`)
      return result
    }
  }
}
