/*
 * Chooses between two views by the signed-in flag: with it, the notes screen gets the remaining
 * props unchanged; without it, a placeholder appears, which carries a login button only when a
 * login handler was passed in.
 */
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconLock } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { NotesScreen, type NotesScreenProps } from './NotesScreen'
import './vault.css'

interface MobileVaultProps extends NotesScreenProps {
  onRequestLogin?: () => void
  signedIn: boolean
}

/** The notes module. Notes belong to an account: without one there is only the way to sign in. */
export function MobileVault({ signedIn, onRequestLogin, ...screen }: MobileVaultProps) {
  const { t } = useI18n()
  // While signed out the notes screen is not mounted at all, so its hooks and effects start with
  // the first signed-in render.
  if (signedIn) return <NotesScreen {...screen} />
  return (
    <Placeholder
      icon={<IconLock size={28} />}
      title={t('vault.login_required.title')}
      action={
        onRequestLogin && (
          <button type="button" className="m-button is-primary" onClick={onRequestLogin}>
            {t('auth.login')}
          </button>
        )
      }
    >
      {t('vault.login_required.body')}
    </Placeholder>
  )
}
