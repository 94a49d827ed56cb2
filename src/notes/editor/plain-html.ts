import { LanguageSupport, StreamLanguage } from '@codemirror/language'

/**
 * Stands in for `@codemirror/lang-html`, which the markdown mode always loads, with the modes for
 * styles and scripts behind it: a third of the editor's size, for tags that notes don't show.
 */
const plainText = StreamLanguage.define({
  token(stream) {
    stream.skipToEnd()
    return null
  },
})

export const html = () => new LanguageSupport(plainText)
export const htmlCompletionSource = () => null
