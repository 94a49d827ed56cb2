import type { ClientMembers } from './mobile-client'

type DesktopOnlyName =
  | 'setBrowserEgressDevice'
  | 'getOrbelDetails'
  | 'startOrbelNap'
  | 'startOrbelDreaming'
  | 'cancelOrbelMemoryActivity'
  | 'readOrbelMemoryFile'
  | 'resolveLocalOrbelMemoryCards'
  | 'listOrbelInProgressIdentities'
  | 'miniprogTrial'
  | 'miniprogLocalCall'
  | 'miniprogLocalJobRuns'
  | 'miniprogWebLogin'
  | 'miniprogExportPackage'

/** A phone has none of these: the screens look for them before they offer what needs them. */
export type DesktopOnlyMembers = {
  [Name in DesktopOnlyName]?: (...input: unknown[]) => Promise<unknown>
}

/** What the screens may call: every member but those meant for the modules among themselves. */
export type ClientApi = {
  [Name in keyof ClientMembers as Name extends `_${string}` ? never : Name]: ClientMembers[Name]
} & DesktopOnlyMembers
