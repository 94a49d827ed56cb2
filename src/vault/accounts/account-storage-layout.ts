/** Where the data directory keeps what belongs to one profile: an account, or nobody signed in. */
export function profileRoot(profile: string | null | undefined): string {
  return profile && profile !== 'anonymous' ? `users/${profile}` : 'anonymous'
}

export function syncMetadataFilePath(
  profile: string | null | undefined,
  environment: string,
): string {
  return `${profileRoot(profile)}/${syncMetadataFileName(environment)}`
}

/** Also the path of the file itself, from the time before profiles had folders. */
export function syncMetadataFileName(environment: string): string {
  return environment === 'prod' ? 'sync-metadata.json' : `sync-metadata-${environment}.json`
}

/** The local-storage key under which earlier builds kept the sync metadata. */
export function legacySyncMetadataKey(
  profile: string | null | undefined,
  environment: string,
): string {
  const key = environment === 'prod' ? 'orbel_sync_metadata' : `orbel_sync_metadata_${environment}`
  return profile && profile !== 'anonymous' ? `${key}_${profile}` : key
}
