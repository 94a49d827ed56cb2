/** The state that belongs to one orbel lies in one place, and goes with it. */
export const orbelFolder = (accountId: string, orbelId: string) => `${accountId}/orbel/${orbelId}`

export const orbelRecordName = (accountId: string, orbelId: string, what: string) =>
  `${orbelFolder(accountId, orbelId)}/${what}`
