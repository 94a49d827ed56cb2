import { IconBook, IconFile, IconGlobe } from '@/foundation/widgets/icons'
import { fileExtension, isHtmlFile, isImagePath, isSvgFile } from './file-types'

interface FileKindIconProps {
  path: string
  isVault?: boolean
  size?: number
}

export function FileKindIcon({ path, isVault = false, size = 18 }: FileKindIconProps) {
  if (isHtmlFile(path)) return <IconGlobe size={size} />
  if (isImagePath(path) || isSvgFile(path)) return <IconFile kind="image" size={size} />
  const extension = fileExtension(path)
  if (extension === 'pdf') return <IconFile kind="pdf" size={size} />
  if (isVault) return <IconBook size={size} />
  return <IconFile kind={['md', 'txt'].includes(extension) ? 'note' : 'other'} size={size} />
}
