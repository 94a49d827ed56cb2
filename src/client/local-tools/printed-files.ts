import type { LocalFileTools } from './local-file-tools'
import type { ToolOutcome } from './tool-outcomes'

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
