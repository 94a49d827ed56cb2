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

const PRINTED_FILE =
  /```(?:markdown|md|text|json)?[:\s]+([\w./-]+\.(?:md|txt|json|js|ts|html|css))\s*\n([\s\S]*?)```/gi

interface PrintedFile {
  path: string
  content: string
}

/** Files that the model printed as code blocks under their names instead of writing them. */
export function findPrintedFiles(text: string): PrintedFile[] {
  return Array.from(text.matchAll(PRINTED_FILE), ([, path = '', content = '']) => ({
    path: path.replace(/^\/+/, ''),
    content,
  })).filter(({ path, content }) => path && content)
}

export async function savePrintedFile(
  files: LocalFileTools,
  { path, content }: PrintedFile,
): Promise<ToolOutcome> {
  const change = await files.write(files.locate(path, true), content)
  return {
    toolName: 'file.write',
    status: 'success',
    summary: `Created ${change.path} in Vault`,
    structuredPaths: [change],
  }
}
