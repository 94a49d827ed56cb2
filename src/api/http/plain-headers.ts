/** Headers as a record, the form in which the phone's own HTTP takes and gives them. */
export type PlainHeaders = Record<string, string>

/** Names of headers may be written in any letter case. */
export function headerIn(headers: Readonly<PlainHeaders>, name: string): string | null {
  const wanted = name.toLowerCase()
  const found = Object.entries(headers).find(([header]) => header.toLowerCase() === wanted)
  return found?.[1] ?? null
}
