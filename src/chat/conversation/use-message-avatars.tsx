/*
 * Prepares the two avatars of a chat, the user's and the assistant's, as finished elements that
 * its rows can share. Each is remade only when something it is drawn from changes.
 */
import { useMemo } from 'react'
import type { SessionDetail } from '@/client/sessions/session-records'
import { OrbelAvatar } from '@/orbels/avatar/OrbelAvatar'
import { AvatarMarkById } from '@/orbels/avatar/OrbelAvatarMark'
import { displayOrbel } from '../screen/chat-orbel'
import type { ChatScreen } from '../screen/chat-screen'
import { MessageUserAvatar } from '../UserAvatar'

const SIZE = 28

/** Made once, not for each row. */
export function useMessageAvatars(
  chat: SessionDetail | null,
  { orbels, shell: { user, userAvatar } }: ChatScreen,
) {
  // Name and cloud flag are taken out as plain values, so that a new user or chat object with the
  // same contents does not remake the avatars.
  const username = user?.username
  const isCloud = chat?.cloudChat === true
  const orbel = displayOrbel(chat, orbels)
  const own = useMemo(
    () => <MessageUserAvatar username={username} avatar={userAvatar} />,
    [username, userAvatar],
  )
  // An orbel wins over the cloud mark, and the letter is left for chats with neither.
  const assistant = useMemo(() => {
    if (orbel) return <OrbelAvatar orbel={orbel} size={SIZE} />
    if (isCloud) return <AvatarMarkById avatarId="butler" size={SIZE} />
    return <span className="m-letter-mark">O</span>
  }, [orbel, isCloud])
  return { user: own, assistant }
}
