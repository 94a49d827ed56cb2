import { Listeners } from '@/foundation/state/listeners'

/** Whose picture is to be replaced. */
export type AvatarEditorTarget =
  | { kind: 'user' }
  | {
      kind: 'cloud-orbel'
      orbelId: string
      /** Called once the new picture is stored. */
      onDone: () => void
    }

const requests = new Listeners<AvatarEditorTarget>()

/** For the one dialog that edits pictures; it stands above all screens that ask for it. */
export const onAvatarEditorRequest = requests.add

export const openUserAvatarEditor = () => requests.notify({ kind: 'user' })

export function openCloudOrbelAvatarEditor(orbelId: string, onDone: () => void): void {
  const id = orbelId.trim()
  if (id) requests.notify({ kind: 'cloud-orbel', orbelId: id, onDone })
}
