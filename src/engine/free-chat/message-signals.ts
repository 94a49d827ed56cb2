/** What a short message says about the reply that is being written. */

const END = /[.!?…。！？\s]*$/.source

const STOP = new RegExp(
  `^(停|停止|别说了|打住|等等|等一下|不对|听我说|stop|wait|hold on|never ?mind|shut up)${END}`,
  'i',
)

const CONTINUE = new RegExp(
  `^((帮我)?继续[搞做弄吧啊呀]?(一下|下)?|接着|然后|往下|下一步|继续吧|go on|continue|keep going)${END}`,
  'i',
)
const LONGEST_CONTINUE_WISH = 20

const ACKNOWLEDGEMENT =
  /^(ok|okay|嗯+|好|好的|收到|谢谢|thanks?|thx|👍|🙏|哈{2,}|haha+|lol|继续|go on|go ahead)[.!?…。！？]*$/iu
const EMOJI_ONLY = /^[\p{Emoji_Presentation}\p{Extended_Pictographic}\s.!?…。！？,~，、]*$/u
/** Invisible parts of an emoji: a variation selector, a joiner. */
const EMOJI_JOINTS = /\u{fe0f}|\u{200d}/gu

export function isStopIntent(message: string): boolean {
  return STOP.test(message.trim())
}

export function isContinueIntent(message: string): boolean {
  const text = message.trim()
  const isWish = text.length <= LONGEST_CONTINUE_WISH && /^(帮我)?继续/.test(text)
  return isWish || CONTINUE.test(text)
}

/** Needs no answer of its own. */
export function isAcknowledgement(message: string): boolean {
  const text = message.trim()
  return (
    text.length <= 2 ||
    ACKNOWLEDGEMENT.test(text) ||
    EMOJI_ONLY.test(text.replace(EMOJI_JOINTS, ''))
  )
}
