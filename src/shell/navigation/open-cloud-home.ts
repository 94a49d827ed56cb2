/** Sent on the document by the reminders' list. */
export const OPEN_CLOUD_HOME_EVENT = 'orbel:mobile-open-cloud-home'
