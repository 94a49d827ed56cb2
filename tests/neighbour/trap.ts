import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

/** Counts whoever comes, from the internet's side. */
export async function openTrap() {
  const visits: string[] = []
  const trap = createServer(({ url = '' }, response) => {
    visits.push(url)
    response.end('caught')
  })
  trap.on('upgrade', ({ url = '' }, socket) => {
    visits.push(url)
    socket.destroy()
  })
  await new Promise<void>((resolve) => trap.listen(0, '127.0.0.1', resolve))
  const { port } = trap.address() as AddressInfo
  return { visits, url: `http://127.0.0.1:${port}`, close: () => trap.close() }
}
