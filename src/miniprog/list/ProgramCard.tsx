/*
 * Draws one installed program as a list item: a button that opens it and, where shortcuts exist, a
 * menu beside it. The package id stands in for a missing name throughout, in the mark, the title,
 * the menu label and the shortcut that the menu creates. A record with errors and no name is shown
 * as plain text with neither button nor menu.
 */
import { IconDots } from '@/foundation/widgets/icons'
import { MenuButton } from '@/foundation/widgets/MenuButton'
import type { MiniprogShortcutsApi } from '../links/shortcut-list'
import { shortcutMenuItems } from '../links/shortcut-menu'
import type { MiniprogAppRecord } from '../service/records'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'
import { ProgramMark } from './ProgramMark'

interface ProgramCardProps {
  app: MiniprogAppRecord
  onOpen: () => void
  shortcuts?: MiniprogShortcutsApi
  /**
   * Receives the outcome of a menu action as translated text.
   */
  onNotice: (text: string) => void
  t: MiniprogTranslate
}

export function ProgramCard({ app, onOpen, shortcuts, onNotice, t }: ProgramCardProps) {
  const { pkg, name, version, description, hosts, errors } = app
  const label = name || pkg
  // Errors alone do not block opening: with one error and the name 'Diary' the card stays a button
  // with the invalid tag, while the same error and an empty name make it a plain block.
  const isBroken = errors.length > 0 && !name
  // Built once for both the button and the plain block. The desktop tag is held back while there
  // are errors, so it never appears beside the invalid tag.
  const facts = (
    <>
      <ProgramMark name={label} pkg={pkg} />
      <span className="m-program-texts">
        <span className="m-program-name">{label}</span>
        {description && <span className="m-program-about">{description}</span>}
        {errors[0] && <span className="m-program-error">{errors[0]}</span>}
        <span className="m-program-facts">
          {pkg} · v{version || '?'}
          {shortcuts?.isShortcut(pkg) && (
            <span className="m-tag is-accent">{t('miniprog.shortcut.badge')}</span>
          )}
          {errors.length > 0 && <span className="m-tag">{t('miniprog.invalid')}</span>}
          {errors.length === 0 && !hosts.includes('web') && (
            <span className="m-tag">{t('miniprog.desktop_only')}</span>
          )}
        </span>
      </span>
    </>
  )
  return (
    <li className="m-program">
      {isBroken ? (
        <div className="m-program-main">{facts}</div>
      ) : (
        <button type="button" className="m-program-main" onClick={onOpen}>
          {facts}
        </button>
      )}
      {shortcuts && !isBroken && (
        <MenuButton
          label={`${t('miniprog.shortcut.more')}: ${label}`}
          items={shortcutMenuItems({ pkg, name: label }, shortcuts, onNotice, t)}
        >
          <IconDots size={20} />
        </MenuButton>
      )}
    </li>
  )
}
