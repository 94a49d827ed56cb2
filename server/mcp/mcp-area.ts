import { randomUUID } from 'node:crypto'
import { isRecord, type JsonObject } from '@/foundation/values/json-values'
import { isPrivateTool } from '../agent/agent-tool'
import { ApiError } from '../core/api-error'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { type ServerTool, serverTools, type ToolCaller } from './server-tools'
import { searchTool, searchWeb } from './web-search'

const PROTOCOL_VERSION = '2024-11-05'

class RpcError extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message)
  }
}

/** What local chats use of the server: tools, over the Model Context Protocol, and a web search. */
export function registerMcp(core: ServerCore): void {
  const { signedIn, chats, tools, deviceTools, instructions } = core
  const { searchUrl } = core.settings
  const offered = serverTools(chats)
  if (searchUrl) offered.push(searchTool(searchUrl))
  else instructions.push(() => "You can't look anything up on the web.")
  tools.push(...offered)
  deviceTools.push(...offered)

  signedIn.post('/api/mcp', async (c) => {
    const body = await readBody(c)
    const { id, params } = body
    // Notifications have no id and want no answer.
    if (id === undefined) return c.json({}, 202)
    const method = requiredText(body, 'method')
    if (method === 'initialize') c.header('Mcp-Session-Id', randomUUID())
    try {
      const { account } = c.var
      const context = { account, signal: c.req.raw.signal }
      // Accounts with local chats only have no orbels to remind them, and no chats to search.
      const usable = deviceTools.filter(
        ({ name }) => account.mode === 'proxy' || !isPrivateTool(name),
      )
      const result = await answer(usable, context, method, isRecord(params) ? params : {})
      return c.json({ jsonrpc: '2.0', id, result })
    } catch (error) {
      if (!(error instanceof RpcError)) throw error
      return c.json({ jsonrpc: '2.0', id, error: { code: error.code, message: error.message } })
    }
  })

  signedIn.post('/api/client/search', async (c) => {
    if (!searchUrl) {
      const text = 'This local server cannot search the web. Tell the user so instead of guessing.'
      throw new ApiError(503, text, 'SEARCH_UNAVAILABLE')
    }
    return c.json({ results: await searchWeb(searchUrl, await readBody(c), c.req.raw.signal) })
  })
}

function answer(tools: ServerTool[], context: ToolCaller, method: string, params: JsonObject) {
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
      return call(tools, context, params)
    default:
      throw new RpcError(-32601, `Method not found: ${method}`)
  }
}

async function call(tools: ServerTool[], context: ToolCaller, params: JsonObject) {
  const name = requiredText(params, 'name')
  const tool = tools.find((offered) => offered.name === name)
  if (!tool) throw new RpcError(-32602, `Unknown tool: ${name}`)
  try {
    const { text } = await tool.run(isRecord(params.arguments) ? params.arguments : {}, context)
    return { content: [{ type: 'text', text }], isError: false }
  } catch (error) {
    return { content: [{ type: 'text', text: (error as Error).message }], isError: true }
  }
}
