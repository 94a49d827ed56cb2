/** A part of an address in plain letters; as it stands, where nobody has encoded it. */
export function decoded(part: string): string {
  try {
    return decodeURIComponent(part)
  } catch {
    return part
  }
}
