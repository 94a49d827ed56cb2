import type { JsonObject } from '@/foundation/values/json-values'
import { contentArgument, isForNotes, type LocalFileTools, pathArgument } from './local-file-tools'
import { doneWithFile, type ToolOutcome } from './tool-outcomes'

/** Runs a file tool of the model's tool list; nothing for any other tool. */
export async function runNativeFileCall(
  files: LocalFileTools,
  name: string,
  args: JsonObject,
): Promise<ToolOutcome | undefined> {
  const operation = /^file[._](write|read|delete|list)$/.exec(name)?.[1]
  if (!operation) return undefined
  const file = files.locate(pathArgument(args), isForNotes(args))
  const label = file.isVault ? 'Notes' : 'Workspace'
  const done = doneWithFile(operation, file)

  if (operation === 'write') {
    const change = await files.write(file, contentArgument(args))
    return { ...done, summary: `Created ${file.path} in ${label}`, structuredPaths: [change] }
  }
  if (operation === 'delete') {
    const change = await files.remove(file)
    return { ...done, summary: `Deleted ${file.path} from ${label}`, structuredPaths: [change] }
  }
  if (operation === 'read') {
    const result = await files.read(file)
    const summary = `Read ${file.path || '.'} from ${label} (${result.length} chars)`
    return { ...done, summary, result }
  }
  const paths = await files.list(file)
  return { ...done, summary: `Found ${paths.length} files in ${label}`, result: paths.join('\n') }
}
