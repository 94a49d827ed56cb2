import { useEffect, useState } from 'react'
import type { MessageImage } from '@/foundation/records/chat-records'
import type { HarnessMessage } from '../link/harness-records'
import { cachedSentImage, loadSentImage } from './sent-images'

type SentImages = NonNullable<HarnessMessage['images']>

/** What this phone has sent comes from its own files; the server is asked only for the rest. */
const displayed = (images: SentImages): MessageImage[] =>
  images.map(({ ref, ...image }) => {
    const url = cachedSentImage(ref)
    return { ...image, base64: '', ...(url ? { url } : { ref }) }
  })

/** The images of a message as they can be shown; undefined until that is known. */
export function useSentImages(images?: SentImages): MessageImage[] | undefined {
  const isKnown = !images || images.every(({ ref }) => cachedSentImage(ref))
  const [loaded, setLoaded] = useState<SentImages | undefined>(undefined)
  useEffect(() => {
    if (isKnown || !images) return
    let isLeft = false
    void Promise.all(images.map(({ ref }) => loadSentImage(ref))).then(() => {
      if (!isLeft) setLoaded(images)
    })
    return () => {
      isLeft = true
    }
  }, [images, isKnown])
  if (!images?.length || !(isKnown || loaded === images)) return undefined
  return displayed(images)
}
