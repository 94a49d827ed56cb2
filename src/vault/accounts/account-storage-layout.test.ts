import { expect, it } from 'vitest'
import {
  accountIdOfUser,
  legacySessionsKey,
  legacySyncMetadataKey,
  sanitizeAccountId,
  sessionsFilePath,
  syncMetadataFilePath,
  vaultAccountsKey,
  vaultLeafName,
  vaultSettingsKey,
} from './account-storage-layout'

it.each([
  ['Ann+Lee x', 'Ann_Lee_x'],
  ['..x', 'x'],
  ['...', null],
  ['  ', null],
  [null, null],
  [42, '42'],
  ['x'.repeat(100), 'x'.repeat(80)],
])('the account id %j names the folder %j', (id, folder) => {
  expect(sanitizeAccountId(id)).toBe(folder)
  expect(accountIdOfUser({ id })).toBe(folder)
})

it.each([
  [
    'prod',
    'u1',
    ['users/u1/sync-metadata.json', 'orbel_sync_metadata_u1', 'orbel_vault_settings_u1'],
  ],
  [
    'dev',
    'u1',
    [
      'users/u1/sync-metadata-dev.json',
      'orbel_sync_metadata_dev_u1',
      'orbel_vault_settings_dev_u1',
    ],
  ],
  ['prod', null, ['anonymous/sync-metadata.json', 'orbel_sync_metadata', 'orbel_vault_settings']],
])('in %s the profile %s has its own file and keys', (environment, account, names) => {
  expect([
    syncMetadataFilePath(account, environment),
    legacySyncMetadataKey(account, environment),
    vaultSettingsKey(environment, account),
  ]).toEqual(names)
})

it('keeps the chats of all environments together, notes apart', () => {
  expect(sessionsFilePath('u1')).toBe('users/u1/sessions.json')
  expect(sessionsFilePath('anonymous')).toBe('anonymous/sessions.json')
  expect(legacySessionsKey(null)).toBe('orbel_sessions__anonymous')
  expect([vaultLeafName('prod'), vaultLeafName('stage')]).toEqual(['vault', 'vault-stage'])
  expect(vaultAccountsKey('stage')).toBe('orbel_vault_accounts_stage')
})
