import { Listeners } from '@/foundation/state/listeners'

const changes = new Listeners()

/** Tells every list of orbels that one of them is no longer as it was loaded. */
export const announceOrbelChange = () => changes.notify()

export const onOrbelChange = changes.add
