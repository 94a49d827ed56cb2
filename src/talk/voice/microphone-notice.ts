import { readLocal, writeLocal } from '@/foundation/state/local-store'
import { IS_ANDROID } from '@/platform/platform-name'

const GRANTED_KEY = 'orbel_mic_permission_granted'

/** Android's own question does not say what the microphone is for, so the app does, the first time. */
export const needsMicPurposeNotice = (): boolean => IS_ANDROID && readLocal(GRANTED_KEY) !== '1'

export const markMicPermissionGranted = (): void => {
  writeLocal(GRANTED_KEY, '1')
}
