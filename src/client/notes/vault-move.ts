export interface VaultMovePlan {
  sourcePath: string
  targetDir: string
  newPath: string
  eligibleReferences: string[]
  defaultCheckedReferences: string[]
  nonEligibleReferences: string[]
  destinationExists: boolean
  sameLocation: boolean
}

export interface MovedPath {
  oldPath: string
  newPath: string
}

export interface VaultMoveResult {
  sourcePath: string
  newPath: string
  movedReferences: MovedPath[]
  alreadyAtDestination: MovedPath[]
  keptReferences: string[]
  updatedFiles: { path: string; updatedCount: number }[]
  removedEmptyDirs: string[]
}

import { notBuilt } from '../not-built'

export interface VaultMoveMembers {
  vaultMovePreview(path: string, targetDir: string): Promise<VaultMovePlan>
  vaultMove(input: {
    sourcePath: string
    targetDir: string
    moveReferences: string[]
  }): Promise<VaultMoveResult>
}

export function vaultMoveMembers(): VaultMoveMembers {
  return notBuilt<VaultMoveMembers>('vaultMovePreview', 'vaultMove')
}
