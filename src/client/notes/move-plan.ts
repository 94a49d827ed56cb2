import { isEligibleMoveRef } from '@/vault/files/move-references'
import { joinVaultPath, vaultDirname } from '@/vault/files/vault-paths'

export interface MovedPath {
  oldPath: string
  newPath: string
}

/** What becomes of the files that a moving note links to. */
export interface ReferencePlan {
  movedReferences: MovedPath[]
  /** They stay; the links go to the file that the destination already has. */
  alreadyAtDestination: MovedPath[]
  keptReferences: string[]
}

/** The chosen references that lie with the note keep their place beside it. */
export async function planReferences(
  references: readonly string[],
  move: {
    notePath: string
    targetDir: string
    isChosen(reference: string): boolean
    isTaken(path: string): Promise<boolean>
  },
): Promise<ReferencePlan> {
  const { targetDir, isChosen, isTaken } = move
  const noteDir = vaultDirname(move.notePath)
  const plan: ReferencePlan = { movedReferences: [], alreadyAtDestination: [], keptReferences: [] }
  for (const oldPath of references) {
    const besideNote = noteDir ? oldPath.slice(noteDir.length + 1) : oldPath
    const newPath = joinVaultPath(targetDir, besideNote)
    if (!isChosen(oldPath) || !isEligibleMoveRef(noteDir, oldPath)) {
      plan.keptReferences.push(oldPath)
    } else if (targetDir && oldPath.startsWith(`${targetDir}/`)) {
      plan.alreadyAtDestination.push({ oldPath, newPath: oldPath })
    } else if (await isTaken(newPath)) {
      plan.alreadyAtDestination.push({ oldPath, newPath })
    } else {
      plan.movedReferences.push({ oldPath, newPath })
    }
  }
  return plan
}
