import { useState } from 'react'
import { useAction } from '@/foundation/async/use-action'
import { failureText } from '@/foundation/network/failure-text'
import { Banner } from '@/foundation/widgets/Banner'
import { Choice } from '@/foundation/widgets/Choice'
import { Section } from '@/foundation/widgets/Section'
import { useMiniprogServices } from '../miniprog-services'
import type { MiniprogSecretSlot, MiniprogSettings } from '../service/records'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'

interface MiniprogSecretsPanelProps {
  pkg: string
  settings: MiniprogSettings
  onChange: (settings: MiniprogSettings) => void
  onToast: (text: string) => void
  t: MiniprogTranslate
}

/** The secrets that a program needs. It never reads one: the service fills them into its requests. */
export function MiniprogSecretsPanel(props: MiniprogSecretsPanelProps) {
  const { settings, t } = props
  return (
    <>
      {!settings.secretsAvailable && (
        <Banner tone="warning">{t('miniprog.settings.secrets_unavailable')}</Banner>
      )}
      <Section title={t('miniprog.settings.secrets')} note={t('miniprog.settings.secrets_hint')}>
        {settings.secrets.map((slot) => (
          <SecretSlot key={slot.name} slot={slot} {...props} />
        ))}
      </Section>
    </>
  )
}

function SecretSlot({
  slot,
  pkg,
  settings,
  onChange,
  onToast,
  t,
}: MiniprogSecretsPanelProps & { slot: MiniprogSecretSlot }) {
  const { client } = useMiniprogServices()
  const { name, label, reason, set, source, login } = slot
  const [value, setValue] = useState('')
  const action = useAction(async (act: () => Promise<unknown>) => {
    try {
      await act()
    } catch (error) {
      onToast(failureText(t, error))
    }
  })

  const bind = (chosen: string) =>
    action.run(async () => {
      const secretBindings = { [name]: chosen === name ? null : chosen }
      onChange(await client.saveSettings(pkg, { secretBindings }))
    })
  const save = () =>
    action.run(async () => {
      await client.saveSecret({
        name: source,
        value: value.trim(),
        ...(label && { label }),
      })
      setValue('')
      onToast(t('miniprog.settings.secret_saved', { name: source }))
      onChange(await client.settings(pkg))
    })
  const others = settings.savedSecretNames.filter((saved) => saved !== name)

  return (
    <div className="m-secret-slot">
      <div className="m-row">
        <span className="m-row-texts">
          <span className="m-row-title">
            {label && `${label} · `}
            <code>{name}</code>
          </span>
          <span className="m-row-detail">{reason || t('miniprog.cap.no_reason')}</span>
        </span>
        <span className={`m-tag ${set ? 'is-accent' : ''}`}>
          {t(set ? 'miniprog.settings.secret_set' : 'miniprog.settings.secret_missing')}
        </span>
      </div>
      <Choice
        label={t('miniprog.settings.secret_source')}
        value={source}
        disabled={action.busy}
        options={[
          { value: name, label: t('miniprog.settings.secret_source_default', { name }) },
          ...others.map((saved) => ({ value: saved, label: saved })),
        ]}
        onChange={(chosen) => void bind(chosen)}
      />
      {login && (
        <p className="m-row m-row-detail">
          {t('miniprog.settings.secret_login_hint', { host: login.host })}
        </p>
      )}
      {!login && settings.secretsAvailable && (
        <form
          className="m-row m-secret-value"
          onSubmit={(event) => {
            event.preventDefault()
            if (value.trim()) void save()
          }}
        >
          <input
            type="password"
            className="m-input"
            autoComplete="new-password"
            spellCheck={false}
            aria-label={label || name}
            placeholder={t(
              set
                ? 'miniprog.settings.secret_placeholder_replace'
                : 'miniprog.settings.secret_placeholder_new',
            )}
            value={value}
            onChange={(event) => setValue(event.target.value)}
          />
          <button
            type="submit"
            className="m-button is-primary"
            disabled={action.busy || !value.trim()}
          >
            {t('miniprog.settings.secret_save')}
          </button>
        </form>
      )}
    </div>
  )
}
