import { randomUUID } from 'node:crypto'
import type { Account } from '../account/accounts'
import type { ServerCore } from '../core/server-core'
import { SecretVault } from '../secrets/secret-vault'

const DAY_MS = 24 * 60 * 60 * 1000

/** Gives a new account two saved secrets, and one that once stood in a message. */
export function plantDemoSecrets(core: ServerCore, account: Account): void {
  const vault = new SecretVault(core)
  const daysAgo = (days: number) => new Date(Date.now() - days * DAY_MS).toISOString()
  const newValue = () => `demo-${randomUUID()}`
  vault.create(
    account.id,
    {
      name: 'WEATHER_API_KEY',
      label: 'Weather service',
      description: 'For forecasts in travel plans',
      value: newValue(),
    },
    { via: 'settings', at: daysAgo(12) },
  )
  vault.create(
    account.id,
    { name: 'LIBRARY_CARD_PIN', label: '图书馆借书证', value: newValue() },
    { via: 'chat', at: daysAgo(5), sessionTitle: '续借图书' },
  )
  const record = vault.recordOf(account.id)
  record.value.leaks.push({
    id: randomUUID(),
    status: 'open',
    findings: [{ ruleId: 'github_token', label: 'GitHub token', hint: '…x7Qd', identifier: false }],
    rotationUrls: ['https://github.com/settings/tokens'],
    createdAt: daysAgo(2),
    source: 'interactive',
    userConfirmed: true,
  })
  record.save()
}
