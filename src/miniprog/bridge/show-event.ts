/** Sent on the document when the user comes back to the app while mini programs are on screen. */
export const MINIPROG_SHOW_EVENT = 'orbel:miniprog-show'

export const notifyMiniprogShow = () => document.dispatchEvent(new CustomEvent(MINIPROG_SHOW_EVENT))
