import type { ClientMembers } from './mobile-client'

/** What the screens may call: every member but those meant for the modules among themselves. */
export type ClientApi = {
  [Name in keyof ClientMembers as Name extends `_${string}` ? never : Name]: ClientMembers[Name]
}
