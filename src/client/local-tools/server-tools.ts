import { requestAccount } from '@/api/account/account-request'
import { withCurrentDeviceHeaders } from '@/api/account/device-identity'
import { joinServerUrl } from '@/api/http/server-url'
import type { McpTool } from '@/engine/mcp-client'
import { isFork } from '@/foundation/records/chat-interactions'
import type { ChatSession } from '@/foundation/records/chat-records'
import { asList, asPlainObject, asText, type JsonObject } from '@/foundation/values/json-values'
import type { LocalParts } from '../local-turn/local-parts'
import type { ToolOutcome } from './tool-outcomes'

/** Searches that models know by these names, and the tools of the server that do them. */
const SEARCH_TOOLS = new Map([
  ['brave.web_search', 'search.brave'],
  ['bocha.web_search', 'search.bocha'],
])

type ToolServer = Pick<LocalParts, 'mcpClient'>

/** Where strangers have begun a chat, its agent reads none of the user's others, and plans nothing. */
export function offeredTools(
  { mcpClient }: ToolServer,
  chat: Pick<ChatSession, 'isRewrittenFork' | 'messages'>,
): readonly McpTool[] {
  const tools = mcpClient.getTools()
  return isFork(chat) ? tools.filter(({ name }) => !/^(?:chats|reminder)\./.test(name)) : tools
}

/** The server's own name for a tool; nothing when it doesn't offer it. */
function offeredName(tools: readonly McpTool[], name: string): string | undefined {
  const names = tools.map((tool) => tool.name)
  return [name, SEARCH_TOOLS.get(name)].find((known) => known && names.includes(known))
}

function describeCall(name: string, args: JsonObject): string {
  if (name.startsWith('search.')) return `☁️ 搜索 "${asText(args.query) ?? ''}"`
  if (name.startsWith('fmp.')) return `☁️ 行情 ${asText(args.symbol) ?? ''} (${name})`
  return `☁️ 调用 ${name}`
}

/** Runs a tool that the server offers; nothing when it offers none of the name. */
export async function callServerTool(
  server: ToolServer,
  tools: readonly McpTool[],
  calledName: string,
  args: JsonObject,
  signal: AbortSignal,
): Promise<ToolOutcome | undefined> {
  const toolName = offeredName(tools, calledName)
  if (!toolName) return undefined
  const answer = await server.mcpClient.callTool(toolName, args, signal)
  const text = answer?.content?.[0]?.text ?? JSON.stringify(answer)
  const summary = describeCall(toolName, args)
  return answer?.isError
    ? { toolName, status: 'error', summary, error: text }
    : { toolName, status: 'success', summary, result: text }
}

/** A web search for servers that don't offer it as a tool; nothing for any other name. */
export async function searchWeb(
  { account }: Pick<LocalParts, 'account'>,
  toolName: string,
  { query, count = 8, freshness }: JsonObject,
  signal: AbortSignal,
): Promise<ToolOutcome | undefined> {
  if (!SEARCH_TOOLS.has(toolName)) return undefined
  if (!query) throw new Error('Missing query parameter')
  const provider = toolName === 'bocha.web_search' ? 'bocha' : 'brave'
  const answer = await requestAccount({
    method: 'POST',
    url: joinServerUrl(account.serverUrl, '/api/client/search'),
    headers: withCurrentDeviceHeaders({ Authorization: `Bearer ${account.state.accessToken}` }),
    body: { provider, query, count, freshness },
    signal,
  })
  if (answer.authFailure) account.reportFailure(answer.authFailure)
  const data = asPlainObject(answer.data)
  if (!answer.ok || data?.error) {
    throw new Error(asText(data?.error) || answer.error || 'Search request failed')
  }
  return {
    toolName,
    status: 'success',
    summary: `💻 搜索 "${query}" (${provider})`,
    result: JSON.stringify(asList(data?.results)),
  }
}
