export interface PictureFile {
  bytes: BlobPart
  mimeType?: string
  fileName?: string
}

/** The form in which pictures are uploaded. Its content type is left to the request. */
export function pictureForm({ bytes, mimeType, fileName }: PictureFile): FormData {
  const type = !mimeType || mimeType === 'image/jpg' ? 'image/jpeg' : mimeType
  const form = new FormData()
  form.append('file', new Blob([bytes], { type }), fileName || 'avatar.jpg')
  return form
}
