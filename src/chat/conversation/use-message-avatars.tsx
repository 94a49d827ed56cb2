import { useMemo } from 'react'
import type { SessionDetail } from '@/client/sessions/session-records'
import { OrbelMark } from '../message/OrbelMark'
import type { LocalChatScreenProps } from '../screen/LocalChatScreen'
import { MessageUserAvatar } from '../UserAvatar'

/** Made once, not for each row. */
export function useMessageAvatars(
  chat: SessionDetail | null,
  { user, userAvatar }: LocalChatScreenProps,
) {
  const username = user?.username
  const isCloud = chat?.cloudChat === true
  const own = useMemo(
    () => <MessageUserAvatar username={username} avatar={userAvatar} />,
    [username, userAvatar],
  )
  const assistant = useMemo(
    () => (isCloud ? <OrbelMark size={28} /> : <span className="m-letter-mark">O</span>),
    [isCloud],
  )
  return { user: own, assistant }
}
