/** Answers of the phone's own HTTP carry their headers as a plain record, in any letter case. */
export function headerIn(headers: Readonly<Record<string, string>>, name: string): string | null {
  const wanted = name.toLowerCase()
  const found = Object.entries(headers).find(([header]) => header.toLowerCase() === wanted)
  return found?.[1] ?? null
}
