import type { Account } from '../account/accounts'
import type { AgentTool, ToolAnswer } from '../agent/agent-tool'
import type { ChatStore } from '../chats/store'
import { requiredText } from '../core/request-body'
import { calculate } from './calculator'

const MAX_FINDINGS = 10
const SNIPPET_LETTERS = 160

/** A tool that needs no chat, so that local chats may call it too. */
export interface ServerTool extends Omit<AgentTool, 'run'> {
  run(args: Record<string, unknown>, context: { account: Account }): ToolAnswer
}

export function serverTools(chats: ChatStore): ServerTool[] {
  return [
    {
      name: 'math.calculate',
      description: 'Work out an arithmetic expression exactly, such as sqrt(2) * (3 + 4) ^ 2.',
      parameters: {
        type: 'object',
        required: ['expression'],
        properties: {
          expression: { type: 'string', description: 'Numbers, + - * / % ^, functions' },
        },
      },
      run(args) {
        const expression = requiredText(args, 'expression')
        const value = Number(calculate(expression).toPrecision(12))
        return { text: String(value), summary: `${expression} = ${value}` }
      },
    },
    {
      name: 'text.count',
      description: 'Count the characters, words, sentences and lines of a text.',
      parameters: {
        type: 'object',
        required: ['text'],
        properties: { text: { type: 'string', description: 'The text to count' } },
      },
      run(args) {
        const text = requiredText(args, 'text')
        const count = (granularity: 'grapheme' | 'word' | 'sentence') =>
          [...new Intl.Segmenter(undefined, { granularity }).segment(text)].filter(
            (segment) => granularity !== 'word' || segment.isWordLike,
          ).length
        const [characters, words] = [count('grapheme'), count('word')]
        const counts = {
          characters,
          words,
          sentences: count('sentence'),
          lines: text.split('\n').length,
        }
        return { text: JSON.stringify(counts), summary: `${words} words, ${characters} characters` }
      },
    },
    {
      name: 'chats.search',
      description: "Search the user's earlier cloud chats for words.",
      parameters: {
        type: 'object',
        required: ['query'],
        properties: { query: { type: 'string', description: 'One or more words' } },
      },
      run(args, { account }) {
        const query = requiredText(args, 'query')
        const findings = searchChats(chats, account, query)
        return {
          text: findings.join('\n') || 'Nothing was found.',
          summary: `“${query}”: ${findings.length}`,
        }
      },
    },
  ]
}

function searchChats(chats: ChatStore, account: Account, query: string): string[] {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean)
  const messages = chats
    .all(account.id)
    .flatMap((chat) =>
      chat.messages.map(({ content, createdAt }) => ({ title: chat.title, content, createdAt })),
    )
  return messages
    .filter(({ content }) => words.every((word) => content.toLowerCase().includes(word)))
    .sort((a, b) => b.createdAt.localeCompare(a.createdAt))
    .slice(0, MAX_FINDINGS)
    .map(({ title, content, createdAt }) => {
      const start = Math.max(0, content.toLowerCase().indexOf(words[0] ?? '') - SNIPPET_LETTERS / 4)
      const snippet = content.slice(start, start + SNIPPET_LETTERS).replace(/\s+/g, ' ')
      return `- ${createdAt.slice(0, 10)} “${title}”: ${snippet}`
    })
}
