/** What the built-in recogniser hears, whatever is said. */

export const SPOKEN = [
  'What should I pack for a weekend in the mountains? ',
  'It may rain on Sunday, and I would like to keep the bag light.',
]

export const SPOKEN_ZH = ['周末去山里住两天，要带些什么？', '周日可能下雨，行李想尽量轻一点。']
