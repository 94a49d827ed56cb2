import { wrapArtifactDocument } from '../artifact/artifact-document'

export const PACK_HTML_SANDBOX = 'allow-scripts allow-popups'

const POLICY = [
  "default-src 'none'",
  "script-src 'unsafe-inline' 'unsafe-eval' https:",
  "style-src 'unsafe-inline' https:",
  'img-src data: blob: https:',
  'font-src data: https:',
  'connect-src https:',
  'worker-src blob:',
  'media-src data: blob: https:',
  "form-action 'none'",
  "base-uri 'none'",
].join('; ')

/**
 * Limits what a page may load. The policy stands before the whole page, where nothing can hide it:
 * a head tag that is searched for may lie in a comment.
 */
export const withPackCsp = (page: string): string =>
  `<!doctype html><meta http-equiv="Content-Security-Policy" content="${POLICY}">${page}`

/** The document of the frame that shows a page out of a pack. */
export const packPageDocument = (text: string): string => withPackCsp(wrapArtifactDocument(text))
