import { fetchOrbelLanes, patchOrbelLane } from '@/api/connectors/orbel-lanes'
import {
  fetchPaperclipConnector,
  fetchPaperclipJoin,
  fetchPaperclipProvision,
  patchPaperclipSettings,
  postPaperclipJoin,
  postPaperclipManualConnect,
  postPaperclipProvision,
  postPaperclipTest,
  postPaperclipTokenRotation,
  putPaperclipProvision,
  removePaperclipConnector,
  removePaperclipJoin,
  removePaperclipProvision,
} from '@/api/connectors/paperclip-connector'
import type { CloudAuth } from '@/api/http/client-headers'
import type { PictureFile } from '@/api/media/avatar-request'
import { fetchButlerSettings, patchButlerSettings } from '@/api/orbels/butler-settings'
import { fetchCloudButler } from '@/api/orbels/cloud-butler'
import { postCloudOrbelAvatar, removeCloudOrbelAvatar } from '@/api/orbels/cloud-orbel-avatar'
import {
  fetchCloudOrbelDetails,
  fetchCloudOrbelMemory,
  fetchCloudOrbelMemoryFile,
  fetchCloudOrbelSoul,
  postCloudOrbelDreaming,
  postCloudOrbelNap,
  removeCloudOrbelDreaming,
  removeCloudOrbelNap,
  saveCloudOrbelSoul,
} from '@/api/orbels/cloud-orbel-mind'
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import {
  type CloudOrbelPageQuery,
  fetchAllCloudOrbels,
  fetchArchivedCloudOrbels,
  fetchCloudOrbelCatalog,
  fetchCloudOrbelPage,
  patchCloudOrbel,
} from '@/api/orbels/cloud-orbels'
import { fetchCloudTimers, patchCloudTimer, removeCloudTimer } from '@/api/orbels/cloud-timers'
import type { StoreView } from '@/foundation/state/store'
import { type Account, accountCalls } from '../account/account'
import type { Appearance } from '../settings/appearance'
import type { ListedOrbels, OrbelRoster } from './orbel-roster'
import { ReminderPlan } from './reminder-plan'

export type CloudOrbelMembers = ReturnType<typeof cloudOrbelMembers>

export function cloudOrbelMembers(account: Account, appearance: Appearance, roster: OrbelRoster) {
  const forAccount = accountCalls(account)
  /** The server names its own orbels in the language of the app. */
  const inLocale = () => ({ locale: appearance.locale() })
  const plan = new ReminderPlan()
  let askedLists = 0
  let plannedList = 0
  account.onChange(() => {
    if (!account.cloudAuth()) void plan.follow([], appearance.locale())
  })

  /** Whoever learns how an orbel is now tells the roster. */
  function tell(auth: CloudAuth, orbel: CloudOrbelRecord): CloudOrbelRecord {
    if (account.isSignedInWith(auth)) roster.take(orbel)
    return orbel
  }

  return {
    /** The account's orbels and its butler, as they are now: whoever shows them follows the store. */
    orbelRoster: roster.store as StoreView<ListedOrbels>,
    /** Asks the server for them; false when it did not answer. */
    refreshOrbelRoster: () => roster.load(),
    listCloudOrbels: forAccount((auth) => fetchAllCloudOrbels(auth, inLocale())),
    listCloudOrbelsPage: forAccount((auth, query: CloudOrbelPageQuery = {}) =>
      fetchCloudOrbelPage(auth, { ...query, ...inLocale() }),
    ),
    listArchivedCloudOrbels: forAccount(fetchArchivedCloudOrbels),
    getCloudOrbelCatalog: forAccount(fetchCloudOrbelCatalog),
    updateCloudOrbel: forAccount(async (auth, id: string, patch: Partial<CloudOrbelRecord>) =>
      tell(auth, await patchCloudOrbel(auth, id, patch)),
    ),

    getCloudOrbelDetails: forAccount(async (auth, id: string) => {
      const details = await fetchCloudOrbelDetails(auth, id)
      tell(auth, details.orbel)
      return details
    }),
    getCloudOrbelSoul: forAccount(fetchCloudOrbelSoul),
    putCloudOrbelSoul: forAccount(async (auth, orbelId: string, text: string, locale: string) => {
      const { soul } = await saveCloudOrbelSoul(auth, orbelId, text, locale)
      return { soul }
    }),
    browseCloudOrbelMemory: forAccount(fetchCloudOrbelMemory),
    readCloudOrbelMemoryFile: forAccount(fetchCloudOrbelMemoryFile),
    startCloudOrbelNap: forAccount(postCloudOrbelNap),
    cancelCloudOrbelNap: forAccount(removeCloudOrbelNap),
    startCloudOrbelDreaming: forAccount(postCloudOrbelDreaming),
    cancelCloudOrbelDreaming: forAccount(removeCloudOrbelDreaming),

    uploadCloudOrbelAvatar: forAccount(
      async (auth, { orbelId, ...file }: PictureFile & { orbelId: string }) => ({
        avatar: await postCloudOrbelAvatar(auth, orbelId, file),
      }),
    ),
    clearCloudOrbelAvatar: forAccount(async (auth, id: string) =>
      tell(auth, await removeCloudOrbelAvatar(auth, id)),
    ),

    getCloudButler: forAccount((auth) => fetchCloudButler(auth, inLocale())),
    getCloudButlerSettings: forAccount(fetchButlerSettings),
    updateCloudButlerSettings: forAccount(patchButlerSettings),

    listCloudTimers: forAccount(async (auth) => {
      const number = ++askedLists
      const timers = await fetchCloudTimers(auth)
      // An older list that comes late would bring back what is gone.
      if (number > plannedList && account.isSignedInWith(auth)) {
        plannedList = number
        void plan.follow(timers, appearance.locale())
      }
      return timers
    }),
    setCloudTimerEnabled: forAccount(patchCloudTimer),
    deleteCloudTimer: forAccount(removeCloudTimer),

    getOrbelLanes: forAccount(fetchOrbelLanes),
    updateOrbelLaneModel: forAccount(patchOrbelLane),
    getPaperclipConnector: forAccount(fetchPaperclipConnector),
    updatePaperclipSettings: forAccount(patchPaperclipSettings),
    deletePaperclipConnector: forAccount(removePaperclipConnector),
    startPaperclipProvision: forAccount(postPaperclipProvision),
    pollPaperclipProvision: forAccount(fetchPaperclipProvision),
    completePaperclipProvision: forAccount(putPaperclipProvision),
    cancelPaperclipProvision: forAccount(removePaperclipProvision),
    connectPaperclipManually: forAccount(postPaperclipManualConnect),
    testPaperclipConnector: forAccount(postPaperclipTest),
    rotatePaperclipToken: forAccount(postPaperclipTokenRotation),
    startPaperclipJoin: forAccount(postPaperclipJoin),
    pollPaperclipJoin: forAccount(fetchPaperclipJoin),
    cancelPaperclipJoin: forAccount(removePaperclipJoin),
  }
}
