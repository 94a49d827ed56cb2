import type { Account } from '../account/accounts'
import { plantComputer } from '../computer/computers'
import { officePc, studioMac } from '../computer/host/host-seed'
import type { ServerCore } from '../core/server-core'
import { installSamplePrograms, mendSamplePrograms } from '../miniprog/sample-programs'
import { ShareStore } from '../shares/share-store'
import { vaultFiles } from '../sync/vault-files'
import { demoNotes } from './notes'
import { plantDemoChats } from './plant-chats'
import { plantDemoGrants } from './plant-grants'
import { plantDemoOrbels } from './plant-orbels'
import { plantDemoSecrets } from './plant-secrets'

const DEMO = 'demo'
const LOCAL = 'local'

/** The accounts of every state folder; their password is always the one that the console names. */
export async function provideDemoAccounts(core: ServerCore): Promise<void> {
  if (core.accounts.all().length > 0) await renewAccounts(core)
  else await createAccounts(core)
  for (const name of [DEMO, LOCAL]) {
    const account = core.accounts.find(name)
    if (account) plantDemoComputers(core, account)
  }
}

async function renewAccounts({ accounts, settings, state }: ServerCore): Promise<void> {
  for (const name of [DEMO, LOCAL]) {
    const account = accounts.find(name)
    if (!account) continue
    await accounts.changePassword(account, settings.demoPassword)
    mendSamplePrograms(vaultFiles(state, account.id))
  }
}

/** Areas plant their examples here. */
async function createAccounts(core: ServerCore): Promise<void> {
  const { accounts, settings } = core
  const password = settings.demoPassword
  const demo = await accounts.create({
    username: DEMO,
    email: 'demo@orbel.test',
    phone: '13800138000',
    password,
  })
  plantDemoChats(core, demo)
  plantDemoOrbels(core, demo)
  plantDemoSecrets(core, demo)
  plantDemoGrants(core, demo)
  plantDemoNotes(core, demo)
  const local = await accounts.create({ username: LOCAL, password, mode: 'direct' })
  plantDemoShares(core, local)
}

/** Two computers that are always on: one open to the account's phones, one with a password. */
function plantDemoComputers(core: ServerCore, account: Account): void {
  plantComputer(core, account, studioMac, 'studio')
  plantComputer(core, account, officePc, 'office')
}

/**
 * Gives a new account notes, which reach a device as soon as its user turns the sync on. The sample
 * programs are among them.
 */
function plantDemoNotes({ state }: ServerCore, account: Account): void {
  const files = vaultFiles(state, account.id)
  for (const [path, text] of Object.entries(demoNotes)) files.write(path, text)
  installSamplePrograms(files)
}

const RECIPE = `Bread that needs no kneading:

1. Stir 450 g flour, 10 g salt, 2 g dry yeast and 350 ml water. Cover.
2. Leave it for **eighteen hours**. Time does the kneading.
3. Fold it twice, let it rest for an hour.
4. Bake it in a hot pot at 240 °C: thirty minutes with the lid, fifteen without.`

/** Conversations that somebody else shared; the pages /s/{token}?fork=1 continue them. */
function plantDemoShares(core: ServerCore, owner: Account): void {
  const { chats } = core
  const shares = new ShareStore(core)
  const chat = chats.create(owner.id, { title: 'Bread without kneading' })
  chats.add(chat, { role: 'user', content: 'Can I bake good bread without kneading?' })
  chats.add(chat, { role: 'assistant', content: RECIPE, turnOutcome: 'complete' })
  shares.add(chat, { token: 'bread-without-kneading' })
  shares.add(chat, { token: 'bread-read-only', allowFork: false })
  shares.add(chat, { token: 'bread-under-review', underReview: true })
  chats.remove(chat)
}
