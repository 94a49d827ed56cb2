/** How many rewards wait to be claimed. */
export function GrantBadge({ count }: { count: number }) {
  if (count <= 0) return null
  return <span className="m-badge">{count > 9 ? '9+' : count}</span>
}
