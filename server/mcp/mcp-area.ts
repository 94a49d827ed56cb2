import { randomUUID } from 'node:crypto'
import { isRecord, type JsonObject } from '@/foundation/values/json-values'
import type { Account } from '../account/accounts'
import { ApiError } from '../core/api-error'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { type ServerTool, serverTools } from './server-tools'

const PROTOCOL_VERSION = '2024-11-05'

class RpcError extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message)
  }
}

/** What the server offers to local chats: tools, over the Model Context Protocol, and no web search. */
export function registerMcp({ signedIn, chats, tools }: ServerCore): void {
  const offered = serverTools(chats)
  tools.push(...offered)

  signedIn.post('/api/mcp', async (c) => {
    const body = await readBody(c)
    const { id, params } = body
    // Notifications have no id and want no answer.
    if (id === undefined) return c.json({}, 202)
    const method = requiredText(body, 'method')
    if (method === 'initialize') c.header('Mcp-Session-Id', randomUUID())
    try {
      const result = answer(offered, c.var.account, method, isRecord(params) ? params : {})
      return c.json({ jsonrpc: '2.0', id, result })
    } catch (error) {
      if (!(error instanceof RpcError)) throw error
      return c.json({ jsonrpc: '2.0', id, error: { code: error.code, message: error.message } })
    }
  })

  signedIn.post('/api/client/search', () => {
    const text = 'This local server cannot search the web. Tell the user so instead of guessing.'
    throw new ApiError(503, text, 'SEARCH_UNAVAILABLE')
  })
}

function answer(tools: ServerTool[], account: Account, method: string, params: JsonObject) {
  switch (method) {
    case 'initialize':
      return {
        protocolVersion: PROTOCOL_VERSION,
        capabilities: { tools: {} },
        serverInfo: { name: 'orbel-local', version: '1' },
      }
    case 'ping':
      return {}
    case 'tools/list':
      return {
        tools: tools.map(({ name, description, parameters }) => ({
          name,
          description,
          inputSchema: parameters,
        })),
      }
    case 'tools/call':
      return call(tools, account, params)
    default:
      throw new RpcError(-32601, `Method not found: ${method}`)
  }
}

function call(tools: ServerTool[], account: Account, params: JsonObject) {
  const name = requiredText(params, 'name')
  const tool = tools.find((offered) => offered.name === name)
  if (!tool) throw new RpcError(-32602, `Unknown tool: ${name}`)
  try {
    const { text } = tool.run(isRecord(params.arguments) ? params.arguments : {}, { account })
    return { content: [{ type: 'text', text }], isError: false }
  } catch (error) {
    return { content: [{ type: 'text', text: (error as Error).message }], isError: true }
  }
}
