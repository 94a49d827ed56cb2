import { cutText } from '../values/cut-text'

const LABEL_MAX_CHARS = 160

let framesTagged = 0

/** Attributes by which a count of the page's frames can tell them apart. */
export function webContentFrameAttrs(kind: string, label: string) {
  framesTagged++
  return {
    'data-wc-kind': kind,
    'data-wc-label': cutText(label, LABEL_MAX_CHARS),
    'data-wc-id': `wc-${Date.now().toString(36)}-${framesTagged.toString(36)}`,
  }
}
