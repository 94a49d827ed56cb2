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
import type { Account } from '../account/account'
import { accountCalls } from './account-calls'

export type OrbelConnectorMembers = ReturnType<typeof orbelConnectorMembers>

export function orbelConnectorMembers(account: Account) {
  const forAccount = accountCalls(account)
  return {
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
