import { useEffect, useState } from 'react'

/** A picture from the phone, decoded; its memory is given back once another one or none is shown. */
export function useChosenPicture() {
  const [picture, setPicture] = useState<HTMLImageElement | null>(null)

  useEffect(() => {
    if (picture) return () => URL.revokeObjectURL(picture.src)
  }, [picture])

  return {
    picture,
    forget: () => setPicture(null),
    /** Resolves to whether the file is a picture; one that is none leaves the earlier one. */
    async choose(file: File): Promise<boolean> {
      const chosen = new Image()
      chosen.src = URL.createObjectURL(file)
      try {
        await chosen.decode()
        if (chosen.naturalWidth * chosen.naturalHeight === 0) throw new Error('An empty picture')
      } catch {
        URL.revokeObjectURL(chosen.src)
        return false
      }
      setPicture(chosen)
      return true
    },
  }
}
