/** How many rewards wait to be claimed, in as little room as there is. */
export const grantBadgeText = (count: number) => (count > 9 ? '9+' : String(count))

export function GrantBadge({ count }: { count: number }) {
  if (count <= 0) return null
  return <span className="m-badge">{grantBadgeText(count)}</span>
}
