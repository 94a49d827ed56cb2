const MAX_HEIGHT_PX = 128

/** Makes the field as high as its text, up to a height from which on it scrolls. */
export function autoGrowTextarea(field: HTMLTextAreaElement, maxHeight = MAX_HEIGHT_PX): void {
  field.style.height = 'auto'
  field.style.height = `${Math.min(field.scrollHeight, maxHeight)}px`
}
