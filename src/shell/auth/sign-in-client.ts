import type { RegistrationMembers } from '@/client/account/registration'
import type { ServerInfoMembers } from '@/client/account/server-info'
import { useClient } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import type { AppearanceMembers } from '@/client/settings/appearance'

/** All that there is of the client until somebody signs in: the rest of the app comes later. */
export type SignInClient = ServerInfoMembers &
  RegistrationMembers &
  AppearanceMembers &
  Pick<MobileClient, 'openWebPreview' | 'login' | 'loginWithSms'>

export const useSignInClient = (): SignInClient => useClient()
