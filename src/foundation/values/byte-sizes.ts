const KB = 1024
const MB = 1024 * KB
const GB = 1024 * MB

/** Sizes in lists and settings: "1.5 KB"; megabytes are the largest unit. */
export function formatBytes(bytes: number): string {
  if (bytes < KB) return `${bytes} B`
  if (bytes < MB) return `${(bytes / KB).toFixed(1)} KB`
  return `${(bytes / MB).toFixed(1)} MB`
}

/** Sizes of an account's storage: like `formatBytes`, but with gigabytes, and "0 B" for a bad number. */
export function formatByteSize(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes < 0) return '0 B'
  return bytes < GB ? formatBytes(bytes) : `${(bytes / GB).toFixed(2)} GB`
}

/** Sizes on delivery cards: short ("10 KB", not "10.0 KB"), and empty for a bad number. */
export function formatDeliveryBytes(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes < 0) return ''
  if (bytes < KB) return `${bytes} B`
  const [unit, name] = bytes < MB ? [KB, 'KB'] : [MB, 'MB']
  return `${(bytes / unit).toFixed(bytes < 10 * unit ? 1 : 0)} ${name}`
}
