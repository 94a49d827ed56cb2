/*
 * Offers three ways to connect an orbel, one form at a time, and starts the request that belongs
 * to the form sent. Approval is the way shown first; buttons below it lead to the other two, whose
 * cancel leads back. Approval and invitation hand the new connection to `work.show`, whereas a key
 * yields a token that goes to the parent through `onIssued`. Each request goes through `work.run`,
 * which is why no form handles errors itself.
 */
import { type FormEvent, type ReactNode, useState } from 'react'
import type { PaperclipToken } from '@/api/connectors/paperclip-connector'
import { useClient } from '@/client/ClientProvider'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { TextField } from '@/foundation/widgets/TextField'
import type { PaperclipWork } from './paperclip-work'

const EXAMPLE_ADDRESS = 'https://paperclip.example.com'

/**
 * `as const` keeps the literal types, so that 'url' is not widened to string when these props are
 * spread into a field.
 */
const URL_FIELD = {
  type: 'url',
  autoComplete: 'off',
  autoCapitalize: 'off',
  spellCheck: false,
} as const

/**
 * Except for 'provision', these values are also parts of text keys: 'manual' gives
 * `paperclip.manual.toggle`.
 */
type Way = 'provision' | 'manual' | 'join'

interface PaperclipSetupProps {
  work: PaperclipWork
  /** An agent's key has been taken: Paperclip needs this token in return. */
  onIssued: (token: PaperclipToken) => void
}

/** The three ways in: approve once, bring the key of an agent, or follow an invitation. */
export function PaperclipSetup({ work, onIssued }: PaperclipSetupProps) {
  const { t } = useI18n()
  const client = useClient()
  const { orbel, run, show } = work
  // Switching forms changes this value alone. The texts live beside it and not in the forms, so
  // they survive going back and forth.
  const [way, setWay] = useState<Way>('provision')
  // Shared by approval and key: an address typed for one is already there in the other.
  const [address, setAddress] = useState('')
  const [apiKey, setApiKey] = useState('')
  const [inviteUrl, setInviteUrl] = useState('')

  // The order matters: the request yields the page to open, and the connection is shown last,
  // after the attempt to open it.
  const askForApproval = () =>
    run(async () => {
      const connector = await client.startPaperclipProvision(orbel.id, { baseUrl: address.trim() })
      // May be missing; then no page is opened and the connection is shown right away.
      const page = connector.provision?.approvalUrl
      // A browser may refuse it, so long after the press: the next view has the link.
      if (page) await client.openExternal(page).catch(() => {})
      // Reached even if the page could not be opened, because the `catch` above swallows that
      // failure. Without it `run` would count the whole start as failed, though the request had
      // been made.
      await show(connector)
    })
  // Does not call `show`: the parent decides what follows once it has the token.
  const connectWithKey = () =>
    run(async () => {
      const access = { baseUrl: address.trim(), apiKey: apiKey.trim() }
      onIssued(await client.connectPaperclipManually(orbel.id, access))
    })
  const askToJoin = () =>
    run(async () => {
      await show(await client.startPaperclipJoin(orbel.id, { inviteUrl: inviteUrl.trim() }))
    })

  // One element used by two of the forms; as these are never rendered together, there is one
  // address field on screen at a time.
  const addressField = (
    <TextField
      {...URL_FIELD}
      label={t('paperclip.base_url')}
      placeholder={EXAMPLE_ADDRESS}
      hint={t('paperclip.base_url_hint')}
      value={address}
      onChange={({ target }) => setAddress(target.value)}
    />
  )
  const back = () => setWay('provision')

  // Both texts must hold more than spaces: an address with a key of '  ' trims to an empty text
  // and leaves the button disabled.
  if (way === 'manual') {
    return (
      <WayForm
        work={work}
        submitLabel={t('paperclip.manual.connect')}
        isComplete={Boolean(address.trim() && apiKey.trim())}
        onSubmit={connectWithKey}
        onCancel={back}
      >
        {addressField}
        <TextField
          label={t('paperclip.manual.key')}
          type="password"
          autoComplete="off"
          placeholder="pcp_…"
          hint={t('paperclip.manual.key_hint')}
          value={apiKey}
          onChange={({ target }) => setApiKey(target.value)}
        />
      </WayForm>
    )
  }
  // Needs no address field, since the invitation link is all that is sent.
  if (way === 'join') {
    return (
      <WayForm
        work={work}
        submitLabel={t('paperclip.join.submit')}
        isComplete={Boolean(inviteUrl.trim())}
        onSubmit={askToJoin}
        onCancel={back}
      >
        <TextField
          {...URL_FIELD}
          label={t('paperclip.join.url')}
          placeholder={`${EXAMPLE_ADDRESS}/invite/…`}
          hint={t('paperclip.join.url_hint', { name: orbel.name })}
          value={inviteUrl}
          onChange={({ target }) => setInviteUrl(target.value)}
        />
      </WayForm>
    )
  }
  // The first form gets no `onCancel`, and so no cancel button: there is no earlier form to return
  // to. The buttons for the other ways stand outside it and are locked while work is going on.
  return (
    <>
      <WayForm
        work={work}
        submitLabel={t('paperclip.connect')}
        isComplete={Boolean(address.trim())}
        onSubmit={askForApproval}
      >
        {addressField}
        <p className="m-field-hint">{t('paperclip.connect_hint', { name: orbel.name })}</p>
      </WayForm>
      <div className="m-orbel-buttons">
        {(['manual', 'join'] as const).map((other) => (
          <button
            key={other}
            type="button"
            className="m-button is-quiet"
            disabled={work.busy}
            onClick={() => setWay(other)}
          >
            {t(`paperclip.${other}.toggle`)}
          </button>
        ))}
      </div>
    </>
  )
}

interface WayFormProps {
  work: PaperclipWork
  submitLabel: string
  isComplete: boolean
  /**
   * The result is not looked at, so the handler has to deal with its own failures, as those built
   * on `work.run` do.
   */
  onSubmit: () => Promise<unknown>
  onCancel?: () => void
  children: ReactNode
}

/**
 * The frame common to the three forms. `busy` locks its buttons and changes the submit label, but
 * the fields stay editable.
 */
function WayForm({ work, submitLabel, isComplete, onSubmit, onCancel, children }: WayFormProps) {
  const { t } = useI18n()
  // Keeps the browser from submitting and reloading the page, then starts the work without waiting
  // for it.
  const submit = (event: FormEvent) => {
    event.preventDefault()
    void onSubmit()
  }
  // `noValidate` turns off the browser's check of url fields. An address without a scheme, such as
  // `paperclip.local`, is therefore sent on, and the answer to the request tells whether it will
  // do.
  return (
    <form className="m-connector-card" noValidate onSubmit={submit}>
      {children}
      <div className="m-orbel-buttons">
        <button type="submit" className="m-button is-primary" disabled={work.busy || !isComplete}>
          {work.busy ? t('paperclip.working') : submitLabel}
        </button>
        {onCancel && (
          <button type="button" className="m-button" disabled={work.busy} onClick={onCancel}>
            {t('common.cancel')}
          </button>
        )}
      </div>
    </form>
  )
}
