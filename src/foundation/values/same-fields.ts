/** Whether two records hold the same values; lists and records within them must be the very same. */
export function hasSameFields<Item extends object>(a: Item, b: Item): boolean {
  const fields = Object.keys(a) as (keyof Item)[]
  return (
    fields.length === Object.keys(b).length &&
    fields.every((field) => Object.hasOwn(b, field) && a[field] === b[field])
  )
}
