import type { Translate } from './translate'

/** What the user calls the messenger behind a channel. */
export function imChannelLabel(lane: string, t: Translate): string {
  return lane === 'wechat' || lane === 'feishu' ? t(`im.channel.${lane}`) : lane
}
