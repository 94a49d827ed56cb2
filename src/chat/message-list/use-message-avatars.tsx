import { type ReactNode, useMemo } from 'react'
import type { SessionDetail } from '@/client/chats/session-records'
import { OrbelAvatar } from '@/orbels/faces/avatar/OrbelAvatar'
import { AvatarMarkById } from '@/orbels/faces/avatar/OrbelAvatarMark'
import { MessageUserAvatar } from '@/talk/user-avatar/UserAvatar'
import type { ChatScreen } from '../screen/chat-screen'
import { displayOrbel } from '../state/chat-orbel'

const SIZE = 28

/** Tells those who don't see the picture who speaks. */
const Speaker = ({ name, children }: { name: string; children: ReactNode }) => (
  <span role="img" aria-label={name}>
    {children}
  </span>
)

/** Made once, not for each row. */
export function useMessageAvatars(
  chat: SessionDetail | null,
  { orbels, shell: { user, userAvatar } }: ChatScreen,
) {
  const username = user?.username
  const isCloud = chat?.cloudChat === true
  const orbel = displayOrbel(chat, orbels)
  const own = useMemo(
    () => (
      <Speaker name={username ?? ''}>
        <MessageUserAvatar username={username} avatar={userAvatar} />
      </Speaker>
    ),
    [username, userAvatar],
  )
  const assistant = useMemo(() => {
    const picture = () => {
      if (orbel) return <OrbelAvatar orbel={orbel} size={SIZE} />
      if (isCloud) return <AvatarMarkById avatarId="butler" size={SIZE} />
      return <span className="m-letter-mark">O</span>
    }
    return <Speaker name={orbel?.name ?? 'Orbel'}>{picture()}</Speaker>
  }, [orbel, isCloud])
  return { user: own, assistant }
}
