import { randomUUID } from 'node:crypto'
import type { ChatInteraction, SecretRequest } from '@/foundation/records/chat-records'
import { nonEmptyTrimmed } from '@/foundation/values/json-values'
import type { AgentTool, ToolContext } from '../agent/agent-tool'
import { requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { digestOf, importSecretFile, mayImport } from './secret-imports'
import { type SecretVault, secretName } from './secret-vault'

const NAME = { type: 'string', description: 'Like an environment variable: OPENAI_API_KEY' }
const LABEL = { type: 'string', description: 'What the user calls it' }
const DESCRIPTION = { type: 'string', description: 'What it is for' }

/** How agents come by keys without ever reading one. */
export function secretTools(core: ServerCore, vault: SecretVault): AgentTool[] {
  const { questions, workspace } = core

  function readRequest(args: Record<string, unknown>, accountId: string): SecretRequest {
    const name = secretName(args.name)
    const isKnown = vault.list(accountId).some((secret) => secret.name === name)
    return {
      name,
      label: nonEmptyTrimmed(args.label),
      description: nonEmptyTrimmed(args.description),
      replaces: isKnown || undefined,
    }
  }

  /** The card stays under the reply; the user answers it when they like. */
  function postCard({ chat, turn }: ToolContext, card: Partial<ChatInteraction>): void {
    if (!turn) throw new Error('Nobody is there to answer: this runs in the background.')
    questions.keep(chat, turn.reply, {
      id: randomUUID(),
      kind: 'secret',
      status: 'pending',
      deferrable: true,
      turnId: turn.id,
      createdAt: new Date().toISOString(),
      questions: [],
      ...card,
    })
  }

  return [
    {
      name: 'secret.request',
      description:
        'Give the user a secure input box for a key or password. You learn its name, never its value. End your reply afterwards: you are called again once it is saved.',
      parameters: {
        type: 'object',
        required: ['name'],
        properties: { name: NAME, label: LABEL, description: DESCRIPTION },
      },
      run(args, context) {
        const secret = readRequest(args, context.account.id)
        postCard(context, { kind: 'secret', secret })
        return { text: `The user sees an input box for ${secret.name}.`, summary: secret.name }
      },
    },
    {
      name: 'secret.import',
      description:
        'Move a secret from a file of the workspace into the secure storage, once the user agrees. You never read it.',
      parameters: {
        type: 'object',
        required: ['name', 'path'],
        properties: {
          name: NAME,
          label: LABEL,
          description: DESCRIPTION,
          path: { type: 'string', description: 'The file that holds nothing but the secret' },
          keepFile: { type: 'boolean', description: 'By default the file is deleted afterwards' },
        },
      },
      run(args, context) {
        const { account, chat } = context
        const path = requiredText(args, 'path')
        const text = workspace.read(chat, path)
        if (!text?.trim()) throw new Error('There is no such file, or it is empty.')
        const secretImport = {
          ...readRequest(args, account.id),
          disk: 'workspace' as const,
          path,
          bytes: Buffer.byteLength(text),
          digest: digestOf(text),
          deleteAfter: args.keepFile !== true,
        }
        if (mayImport(vault, chat, secretImport.name)) {
          importSecretFile(core, vault, chat, secretImport)
          return { text: `Saved as ${secretImport.name}.`, summary: secretImport.name }
        }
        postCard(context, { kind: 'secret-import', secretImport })
        return { text: 'The user is asked to agree.', summary: secretImport.name }
      },
    },
  ]
}
