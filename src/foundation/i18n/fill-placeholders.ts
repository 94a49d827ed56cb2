export type TextVariables = Readonly<Record<string, string | number | boolean>>

/** Puts the variables in place of their `{names}`, one after another; other names stay as written. */
export function fillPlaceholders(text: string, variables: TextVariables): string {
  return Object.entries(variables).reduce(
    // A replacement text would treat "$&" and the like as patterns; a function's result is verbatim.
    (filled, [name, value]) => filled.replaceAll(`{${name}}`, () => String(value)),
    text,
  )
}
