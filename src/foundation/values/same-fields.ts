/**
 * Whether two records hold the same values; lists and records within them must be the very same. A
 * field that is undefined counts as absent, as it is once the record has been stored.
 */
export function hasSameFields<Item extends object>(a: Item, b: Item): boolean {
  const isSame = (field: string) => a[field as keyof Item] === b[field as keyof Item]
  return Object.keys(a).every(isSame) && Object.keys(b).every(isSame)
}
