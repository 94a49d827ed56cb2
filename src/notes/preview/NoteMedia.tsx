import { useEffect, useState } from 'react'
import { vaultFileKind } from '@/vault/files/vault-file-kind'
import { longPressProps } from '../long-press'

/** Finds where a source that a note names can be loaded from; nothing when it can't. */
export type MediaResolver = (source: string) => Promise<string | null | undefined>

interface ResolvedMediaElementProps {
  src: string
  alt?: string
  /** In pixels; a narrower screen has the last word. */
  width?: number
  resolver?: MediaResolver
  onLongPress?: (source: string) => void
}

/** A picture, video or sound of a note, once it is known where it lies. */
export function ResolvedMediaElement({
  src,
  alt,
  width,
  resolver,
  onLongPress,
}: ResolvedMediaElementProps) {
  const url = useResolvedSource(src, resolver)
  const pressHandlers = longPressProps(onLongPress && (() => onLongPress(src)))
  if (url === null) return <em className="m-note-media-text">{`Loading ${src}...`}</em>

  switch (vaultFileKind(src)) {
    case 'video':
      return <video src={url} controls playsInline {...pressHandlers} />
    case 'audio':
      return <audio src={url} controls {...pressHandlers} />
    default:
      return <img src={url} alt={alt || src} width={width} {...pressHandlers} />
  }
}

/** Null while it is not known. A source that can't be resolved is used as written. */
function useResolvedSource(src: string, resolver: MediaResolver | undefined): string | null {
  const [resolved, setResolved] = useState({ src, url: null as string | null })

  useEffect(() => {
    if (!resolver || !src) return
    let isWanted = true
    void resolver(src)
      .catch(() => null)
      .then((url) => {
        if (isWanted) setResolved({ src, url: url || src })
      })
    return () => {
      isWanted = false
    }
  }, [src, resolver])

  if (!resolver || !src) return src
  // Another resolver may know more; until it has answered, what is shown stays.
  return resolved.src === src ? resolved.url : null
}

interface LongPressImageProps {
  src?: string
  alt?: string
  onLongPress: (source: string) => void
}

export function LongPressImage({ src, alt, onLongPress }: LongPressImageProps) {
  const pressHandlers = longPressProps(() => onLongPress(src ?? ''))
  return src ? <img src={src} alt={alt ?? ''} {...pressHandlers} /> : null
}
