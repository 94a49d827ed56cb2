import { replaceOutsideCode } from './outside-code'

/** Markdown counts it as a mark, and shows nothing of it. */
export const UNSEEN_MARK = '<!---->'

const isSpace = (character: string) => /\s/.test(character)
const isMark = (character: string) => /[\p{P}\p{S}]/u.test(character)
const isWord = (character: string) => !isSpace(character) && !isMark(character)

/** Paragraph ends and stars; escapes and formulas are found so that no star inside them counts. */
const STARS = /\n[ \t]*\n|\\[\s\S]|\$\$(?:(?!\$\$)[\s\S])+\$\$|\$[^$]+\$|\*{1,3}/g

/**
 * Markdown expects spaces around emphasis that begins or ends with a mark, which Chinese doesn't
 * have: without help the stars of "**注意：**请先保存" would be shown.
 */
function keepEmphasisBesideMarks(text: string): string {
  let open = ''
  return replaceOutsideCode(text, STARS, ({ 0: stars, index, input }) => {
    if (!stars.startsWith('*')) {
      if (stars.startsWith('\n')) open = ''
      return stars
    }
    const before = input[index - 1] ?? ' '
    const after = input[index + stars.length] ?? ' '
    if (open === stars && !isSpace(before)) {
      open = ''
      return isMark(before) && isWord(after) ? stars + UNSEEN_MARK : stars
    }
    if (open || isSpace(after)) return stars
    open = stars
    return isMark(after) && isWord(before) ? UNSEEN_MARK + stars : stars
  })
}

const CHINESE_MARKS = '，。；：！？、（）【】《》「」『』“”‘’…'
const BARE_ADDRESS = new RegExp(`(\\]\\(|<)?(?:https?://|www\\.)[^\\s<>${CHINESE_MARKS}]+`, 'gi')

/** Ends a web address where the Chinese sentence goes on, as in "见 https://a.example，谢谢". */
function endAddressesAtChineseMarks(text: string): string {
  return replaceOutsideCode(text, BARE_ADDRESS, ({ 0: address, 1: bracket, index, input }) => {
    const next = input[index + address.length]
    const isChineseMark = next !== undefined && CHINESE_MARKS.includes(next)
    return !bracket && isChineseMark ? address + UNSEEN_MARK : address
  })
}

/** Markdown was made for languages with spaces; so a Chinese text is read as it was meant. */
export const fitChineseToMarkdown = (text: string): string =>
  endAddressesAtChineseMarks(keepEmphasisBesideMarks(text))
