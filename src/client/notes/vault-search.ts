export interface VaultSearchHit {
  path: string
  name: string
  matches: { line: number; content: string }[]
}

export interface VaultBacklink {
  path: string
  line: number
  content: string
}

import { notBuilt } from '../not-built'

export interface VaultSearchMembers {
  vaultSearch(query: string, dir?: string, limit?: number): Promise<VaultSearchHit[]>
  vaultBacklinks(path: string): Promise<VaultBacklink[]>
  vaultImageBacklinks(imagePath: string): Promise<VaultBacklink[]>
}

export function vaultSearchMembers(): VaultSearchMembers {
  return notBuilt<VaultSearchMembers>('vaultSearch', 'vaultBacklinks', 'vaultImageBacklinks')
}
