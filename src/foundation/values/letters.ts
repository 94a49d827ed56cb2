const segmenter = new Intl.Segmenter()

/** As a reader counts them: a flag or a family is one letter, of many characters. */
export const lettersOf = (text: string): string[] =>
  Array.from(segmenter.segment(text), ({ segment }) => segment)
