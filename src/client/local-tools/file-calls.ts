import type { MarkerCall } from '@/engine/markers/tool-markers'
import { contentArgument } from '@/engine/turn/tool-call-chunks'
import { isForNotes, type LocalFileTools, pathArgument } from './local-file-tools'
import { doneWithFile, type ToolOutcome } from './tool-outcomes'

/** Beside its tools, a model asks for files in its text, and by printing them. */

/**
 * Runs a file tool that the model wrote into its text; nothing for any other tool. Models make up
 * names for these, such as "vault.write", so the first operation found in the name counts.
 */
export async function runFileMarker(
  files: LocalFileTools,
  { name, arguments: args }: MarkerCall,
): Promise<ToolOutcome | undefined> {
  const operation = ['write', 'read', 'delete', 'list'].find((known) => name.includes(known))
  if (!operation) return undefined
  const path = pathArgument(args)
  const isNamedNote = Boolean(args.isVault) || /^(?:vault|notes)\//.test(path)
  const file = files.locate(path, operation === 'write' ? isForNotes(args) : isNamedNote)
  const label = file.isVault ? 'Knowledge Vault' : 'Workspace'
  const done = doneWithFile(operation, file)

  if (operation === 'write') {
    const content = contentArgument(args)
    const change = await files.write(file, content)
    return {
      ...done,
      summary: `Wrote ${content.length} chars to ${file.path} in ${label}`,
      result: `Saved to ${label}: ${file.path}`,
      structuredPaths: [change],
    }
  }
  if (operation === 'read') {
    const result = await files.read(file)
    const summary = `Read ${result.length} chars from ${file.path || '.'} in ${label}`
    return { ...done, summary, result }
  }
  if (operation === 'delete') {
    await files.remove(file)
    return {
      ...done,
      summary: `Deleted ${file.path} from ${label}`,
      result: `Deleted from ${label}: ${file.path}`,
    }
  }
  const paths = await files.list(file)
  return { ...done, summary: `Found ${paths.length} files in ${label}`, result: paths.join('\n') }
}

/** The name stands on the line that opens the block: one that begins with a name may list notes. */
const PRINTED_FILE =
  /(?<!`)(`{3,})(?:markdown|md|text|json)?[: \t]+([\w./-]+\.(?:md|txt|json|js|ts|html|css))\s*\n/gi

interface PrintedFile {
  /** The line that names it. */
  opening: string
  path: string
  content: string
}

/** What a block holds, with the code blocks in it, which name their languages. Nothing when it has no end. */
function blockFrom(text: string, start: number, marks: string): string | undefined {
  let isInCode = false
  for (const { index, 1: language } of text.slice(start).matchAll(RegExp(`${marks}(\\w?)`, 'g'))) {
    if (!isInCode && !language) return text.slice(start, start + index)
    isInCode = !isInCode
  }
  return undefined
}

/** Files that the model printed as code blocks under their names instead of writing them. */
export function findPrintedFiles(text: string): PrintedFile[] {
  const files: PrintedFile[] = []
  let end = 0
  for (const { 0: opening, 1: marks = '', 2: path = '', index } of text.matchAll(PRINTED_FILE)) {
    // It stands in the file before it.
    if (index < end) continue
    const start = index + opening.length
    const content = blockFrom(text, start, marks)
    // All that follows stands in it.
    if (content === undefined) break
    if (content) files.push({ opening: opening.trim(), path: path.replace(/^\/+/, ''), content })
    end = start + content.length
  }
  return files
}

/** Does nothing where the note of that name holds the text: the user wanted to see it. */
export async function savePrintedFile(
  files: LocalFileTools,
  { path, content }: PrintedFile,
): Promise<ToolOutcome | undefined> {
  const file = files.locate(path, true)
  const note = await files.currentContent(file)
  if (note?.includes(content.trim())) return undefined
  if (note?.trim()) {
    // The text may have been shortened on the way, as what is only shown often is.
    throw new Error('What is only shown replaces no note. Call file_write, or take another name.')
  }
  const change = await files.write(file, content)
  return {
    toolName: 'file.write',
    status: 'success',
    summary: `Created ${change.path} in Vault`,
    structuredPaths: [change],
  }
}
