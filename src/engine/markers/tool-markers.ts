import type { ToolExecution } from '@/foundation/records/chat-records'
import { isRecord, type JsonObject, parseJson } from '@/foundation/values/json-values'
import { cutOutsideCode, endsOf } from '../reply/code-places'
import { stripThinking } from '../reply/thinking-text'

/** A tool call that a model wrote into its text. */
export interface MarkerCall {
  name: string
  arguments: JsonObject
}

/** With the marker as it stands in the text. */
export interface WrittenCall extends MarkerCall {
  marker: string
}

type ParsedToolMarker =
  { kind: 'none' } | { kind: 'invalid'; reason: string } | { kind: 'call'; call: MarkerCall }

const invalid = (reason: string): ParsedToolMarker => ({ kind: 'invalid', reason })

function quotedValue(body: string, key: string): string | undefined {
  return new RegExp(`"${key}"\\s*:\\s*"([^"]+)"`).exec(body)?.[1]
}

/** The text from the key's opening quote to the last quote of the body, whatever stands between. */
function restOfBody(body: string, key: string): string | undefined {
  const opening = new RegExp(`"${key}"\\s*:\\s*"`).exec(body)
  if (!opening) return undefined
  const start = opening.index + opening[0].length
  const end = body.lastIndexOf('"')
  return end >= start ? body.slice(start, end) : undefined
}

const unescapeText = (text: string) => text.replaceAll('\\"', '"').replaceAll('\\n', '\n')

/** Models often break the JSON around a long file or program: its text is taken as it stands. */
function salvageCall(body: string): MarkerCall | undefined {
  const name = quotedValue(body, 'name')
  if (name === 'file.write' || name === 'vault.write' || name === 'kb.write') {
    const path = quotedValue(body, 'path')
    const encoding = quotedValue(body, 'encoding')
    const content = restOfBody(body, 'content')
    if (path === undefined || content === undefined) return undefined
    if (encoding === 'base64') return { name, arguments: { path, content, encoding } }
    const text = unescapeText(content)
    return {
      name,
      arguments: encoding ? { path, content: text, encoding } : { path, content: text },
    }
  }
  const code = name === 'python.run' ? restOfBody(body, 'code') : undefined
  return name && code !== undefined ? { name, arguments: { code: unescapeText(code) } } : undefined
}

function readCall(value: unknown): ParsedToolMarker {
  if (!isRecord(value)) return invalid('The tool marker is not a JSON object.')
  const { name, ...others } = value
  if (typeof name !== 'string') return invalid('The tool marker requires a name string.')
  if (!('arguments' in others)) return { kind: 'call', call: { name, arguments: others } }
  if (!isRecord(others.arguments)) return invalid('The tool arguments must be a JSON object.')
  return { kind: 'call', call: { name, arguments: others.arguments } }
}

/** Reads the first complete `<orbel-tool>` marker of a text. */
export function parseToolMarker(text: string): ParsedToolMarker {
  const body = /<orbel-tool>([\s\S]*?)<\/orbel-tool>/.exec(text)?.[1]
  if (body === undefined) {
    if (text.toUpperCase().includes('NO_TOOL')) return { kind: 'none' }
    return invalid(
      text.includes('<orbel-tool>')
        ? 'Tool marker truncated: the model output hit its token limit before the marker closed. ' +
            'Reduce the content size of the tool call.'
        : 'No tool marker found.',
    )
  }
  const value = parseJson(body)
  if (value !== undefined) return readCall(value)
  const call = salvageCall(body)
  return call ? { kind: 'call', call } : invalid('The tool marker contains invalid JSON.')
}

/** The form that the system prompt teaches. A name ends with its tag, however many stand open. */
const NAMED_OPENING = '<orbel-tool\\s+name=["\'][^"\'<>]*["\']>'
const NAMED_CALL = /name=["']([^"'<>]*)["']>([\s\S]*)<\/orbel-tool>$/i

/**
 * The calls that the text of an answer makes, in order; what it thinks of, or shows in a code span,
 * is none. Unreadable arguments count as none.
 */
export function findNamedToolMarkers(text: string): WrittenCall[] {
  if (!/<orbel-tool\s/i.test(text)) return []
  const answer = stripThinking(text)
  const endAfter = endsOf(answer, '</orbel-tool>')
  const { cut } = cutOutsideCode(answer, NAMED_OPENING, ({ index }) => endAfter(index))
  return cut.map((marker) => {
    const [, name = '', body = ''] = NAMED_CALL.exec(marker) ?? []
    const value = parseJson(body)
    return { marker, name: name.trim(), arguments: isRecord(value) ? value : {} }
  })
}

/** What the model reads of a tool. Leave to change a file is no leave to read it. */
export function toolResultText({ summary, error, result, structuredPaths }: ToolExecution): string {
  const output = result ?? structuredPaths?.[0]?.contentAfter ?? ''
  return `${summary ?? ''}\n${error ? `Error: ${error}\n` : ''}${output}`.trim()
}

/** How the model is shown what a tool gave. */
export function writeToolResultBlock(
  tool: Pick<ToolExecution, 'toolName' | 'status'> & { id?: string },
  text: string,
): string {
  const id = tool.id ? ` id="${tool.id}"` : ''
  const attributes = `${id} name="${tool.toolName}" status="${tool.status}"`
  return `<orbel-tool-result${attributes}>\n${text}\n</orbel-tool-result>`
}
