import { fileKindForPath } from '@/foundation/values/file-kinds'
import { deliveryBaseName } from '@/vault/workspace/workspace-paths'

/** Lower-case; empty for a name without a dot. */
export function fileExtension(path: string): string {
  const name = deliveryBaseName(path)
  const dot = name.lastIndexOf('.')
  return dot < 0 ? '' : name.slice(dot + 1).toLowerCase()
}

const beginningOf = (content: string) => content.trimStart().slice(0, 200).toLowerCase()

/** By name or by what it holds: agents save pages under any name. */
export function isHtmlFile(path: string, content = ''): boolean {
  return (
    ['html', 'htm'].includes(fileExtension(path)) ||
    /^<(!doctype html|html)/.test(beginningOf(content))
  )
}

export function isSvgFile(path: string, content = ''): boolean {
  return fileExtension(path) === 'svg' || beginningOf(content).startsWith('<svg')
}

export const isMarkdownFile = (path: string) => ['md', 'markdown'].includes(fileExtension(path))

/** Drawings are shown by their text. */
export const isImagePath = (path: string) =>
  fileKindForPath(path) === 'image' && fileExtension(path) !== 'svg'

export const isPresentationFile = (path: string) => /\.pptx?$/i.test(path)
