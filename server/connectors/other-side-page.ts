import { html } from 'hono/html'
import type { Channels, Outlet } from './channels'

/** A button that sends one word, with a field before it if something is to be written. */
const act = (role: string, name: string, label: string, field?: string) => html`
  <form method="post">
    <input type="hidden" name="role" value="${role}" />
    ${field ? html`<input name="text" placeholder="${field}" aria-label="${field}" />` : ''}
    <button name="act" value="${name}">${label}</button>
  </form>`

interface WechatAttempt {
  status: string
  digits?: string
}

function wechatPart({ wechat }: Channels, attempt: WechatAttempt | undefined) {
  return html`<section>
    <h2>WeChat</h2>
    ${
      attempt
        ? html`<p>A QR code is shown: ${attempt.status}.</p>
          ${attempt.digits ? html`<p>Type these digits in the app: <b>${attempt.digits}</b></p>` : ''}
          ${act('wechat', 'scan', 'Scan')} ${act('wechat', 'confirm', 'Confirm')}
          ${act('wechat', 'digits', 'Show digits')} ${act('wechat', 'refuse', 'Refuse')}
          ${act('wechat', 'expire', 'Let it expire')}`
        : ''
    }
    ${
      wechat
        ? html`<p>Connected: ${wechat.status}.</p>
          ${act('wechat', 'write', 'Send', 'Message in WeChat')}
          ${act('wechat', 'pause', 'Time out')} ${act('wechat', 'lapse', 'Sign the bot out')}`
        : ''
    }
    ${attempt || wechat ? '' : html`<p>Nothing to do.</p>`}
  </section>`
}

function feishuPart({ feishu, groups }: Channels) {
  return html`<section>
    <h2>Feishu</h2>
    ${
      feishu
        ? html`<p>${feishu.botName}: ${feishu.ownerBound ? 'has an owner' : 'waits for its digits'}.</p>
          ${act('feishu', 'write', 'Send to the bot', 'Message in Feishu')}
          ${act('feishu', 'group', 'Say hello in the group', 'Name of a group')}
          ${act('feishu', 'lapse', 'Revoke the app')}
          <ul>${groups.map(({ name }) => html`<li>${name}</li>`)}</ul>`
        : html`<p>Nothing to do.</p>`
    }
  </section>`
}

function paperclipPart({ paperclip }: Channels) {
  const status = paperclip?.verdict ? 'answered' : paperclip?.status
  return html`<section>
    <h2>Paperclip</h2>
    ${
      status === 'pending' || status === 'joining'
        ? html`<p>An agent asks to be let in.</p>
          ${act('paperclip', 'approved', 'Approve')}
          ${act('paperclip', 'approved-without-company', 'Approve without a company')}
          ${act('paperclip', 'rejected', 'Reject')} ${act('paperclip', 'expired', 'Let it expire')}`
        : ''
    }
    ${
      paperclip?.status === 'active'
        ? html`<p>${paperclip.agentName} works for ${paperclip.companyName}.</p>
          ${act('paperclip', 'wake', 'Assign the issue', 'Title of an issue')}
          ${act('paperclip', 'toggle', paperclip.isDown ? 'Answer again' : 'Stop answering')}`
        : ''
    }
    ${paperclip ? '' : html`<p>Nothing to do.</p>`}
  </section>`
}

/** One page for whoever an orbel talks to elsewhere. It is for developers and speaks English. */
export const otherSidePage = (
  { orbel, channels }: Pick<Outlet, 'orbel' | 'channels'>,
  attempt: WechatAttempt | undefined,
) => html`<!doctype html>
  <html lang="en">
    <meta charset="utf-8" />
    <meta name="viewport" content="width=device-width, initial-scale=1" />
    <title>The other side of ${orbel.name}</title>
    <style>
      :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif }
      body { max-width: 38em; margin: 6vh auto; padding: 0 20px }
      section { padding: 4px 0 12px; border-top: 1px solid #8886 }
      form { display: inline-flex; gap: 6px; margin: 4px 6px 4px 0 }
      button, input { font: inherit; padding: 6px 12px; border-radius: 8px; border: 1px solid #888a }
    </style>
    <h1>The other side of ${orbel.name}</h1>
    <p>Here you are everybody whom ${orbel.name} meets outside of the app.</p>
    ${wechatPart(channels, attempt)} ${feishuPart(channels)} ${paperclipPart(channels)}
  </html>`
