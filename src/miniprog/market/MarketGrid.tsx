import type { MiniprogHostKind } from '../service/records'

export function MiniprogMarketGrid(_props: {
  host: MiniprogHostKind
  onOpen: (pkg: string) => void
}) {
  return null
}
