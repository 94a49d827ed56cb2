import type { MarkerCall } from '@/engine/markers/tool-markers'
import { contentArgument, isForNotes, type LocalFileTools, pathArgument } from './local-file-tools'
import { doneWithFile, type ToolOutcome } from './tool-outcomes'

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
    const change = await files.write(file, contentArgument(args))
    return {
      ...done,
      summary: `Wrote ${change.contentAfter.length} chars to ${file.path} in ${label}`,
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
