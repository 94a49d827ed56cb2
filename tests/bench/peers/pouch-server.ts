import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'

interface Note {
  _id: string
  _rev: string
  text: string
}

interface NotesServer {
  url: string
  stop(): void
}

/** As much of a document server as a replication asks for, with all notes in memory. */
export async function startNotesServer(texts: ReadonlyMap<string, string>): Promise<NotesServer> {
  const notes = new Map<string, Note>()
  for (const [_id, text] of texts) notes.set(_id, { _id, _rev: '1-a', text })
  const changes = [...notes.keys()].map((id, index) => ({
    seq: index + 1,
    id,
    changes: [{ rev: '1-a' }],
  }))
  const last = changes.length

  function answer(url: URL, body: string): unknown {
    if (url.pathname === '/notes/') {
      return { db_name: 'notes', doc_count: last, update_seq: last, instance_start_time: '0' }
    }
    if (url.pathname === '/notes/_changes') {
      const since = Number(url.searchParams.get('since')) || 0
      const limit = Number(url.searchParams.get('limit')) || last
      const results = changes.slice(since, since + limit)
      return { results, last_seq: results.at(-1)?.seq ?? last, pending: 0 }
    }
    if (url.pathname === '/notes/_bulk_get') {
      const { docs } = JSON.parse(body) as { docs: { id: string }[] }
      return { results: docs.map(({ id }) => ({ id, docs: [{ ok: notes.get(id) }] })) }
    }
    // Where a replication notes how far it has come.
    return body ? { ok: true, id: 'checkpoint', rev: '0-1' } : undefined
  }

  const server = createServer(async (request, response) => {
    const url = new URL(request.url ?? '', 'http://server')
    if (url.pathname === '/') {
      response.setHeader('Content-Type', 'text/html').end('<!doctype html><body></body>')
      return
    }
    const found = answer(url, await readAll(request))
    response.writeHead(found ? 200 : 404, { 'Content-Type': 'application/json' })
    response.end(JSON.stringify(found ?? { error: 'not_found', reason: 'missing' }))
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  return {
    url: `http://localhost:${port}`,
    stop() {
      server.closeAllConnections()
      server.close()
    },
  }
}

async function readAll(request: IncomingMessage): Promise<string> {
  let text = ''
  for await (const chunk of request) text += chunk
  return text
}
