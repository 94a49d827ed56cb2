import type { TurnEventFields } from '@/api/turn-events/turn-events'
import type { HarnessPermissionRequest } from '@/computer/link/harness-records'
import {
  askAnswersLine,
  formatAskAnswersForModel,
  parseAskUserQuestions,
} from '@/foundation/records/ask-user-questions'
import { asText } from '@/foundation/values/json-values'
import { type AgentTool, parameterSchema } from '../../agent/agent-tool'
import { requiredText } from '../../core/request-body'
import type { ServerCore } from '../../core/server-core'
import type { HostRecord } from './host-record'
import type { HostTurn } from './host-turn'
import { SAMPLE_FILES } from './sample-files'
import type { SimulatedHost } from './simulated-host'

interface HostContext {
  host: SimulatedHost
  turn: HostTurn
  signal: AbortSignal
  tell(event: TurnEventFields): void
}

type HostTool = AgentTool<HostContext>

const TEXT = { type: 'string' }

const isAbsolute = (path: string) => /^([A-Za-z]:)?[\\/]/.test(path)

/** For each way to allow something for good, the words by which it is recognised again. */
function scopesOf(request: Omit<HarnessPermissionRequest, 'id'>): Record<string, string> {
  const { operation, path, workspaceId, network, exec } = request
  if (network) return { host: `${network.host}`, endpoint: `${network.host}:${network.port}` }
  if (exec) return { prefix: `$ ${exec.suggestedPrefix}`, exact: `$ ${exec.command}` }
  const place = `${operation} ${workspaceId ?? ''}:`
  const folder = path.replace(/[\\/][^\\/]*$/, '')
  return { vault: `${place}*`, directory: `${place}${folder}/*`, file: place + path }
}

/** Asks the user, unless they have allowed it for good. */
async function demand(
  { host, turn }: HostContext,
  request: Omit<HarnessPermissionRequest, 'id'>,
): Promise<void> {
  const { record } = host
  const scopes = scopesOf(request)
  if (Object.values(scopes).some((scope) => record.allowed.includes(scope))) return
  const answer = await turn.askPermission(request)
  if (answer?.decision === 'always-allow') {
    const scope = scopes[answer.pathScope ?? '']
    if (scope) record.allowed.push(scope)
    host.save()
  } else if (answer?.decision !== 'allow') throw new Error('The user did not allow it.')
}

const homeOf = ({ system }: HostRecord) => (system === 'windows' ? 'C:\\Users\\mei' : '/Users/mei')

/** All that a simulated computer lets its agent do with files, which lie in the session only. */
function fileTools(canLeaveFolder: boolean): HostTool[] {
  return [
    {
      name: 'file_write',
      description: 'Write a text file into the folder of this task.',
      parameters: parameterSchema({ path: TEXT, content: TEXT }),
      announce: (args) => `Write ${asText(args.path)}`,
      async run(args, context) {
        const { host, turn } = context
        const path = requiredText(args, 'path')
        const isVault = args.isVault === true
        const isOutside = isVault || isAbsolute(path)
        if (isOutside && !canLeaveFolder) throw new Error('Only files of this task can be written.')
        if (isOutside) {
          await demand(context, {
            operation: 'write',
            path: isVault ? `${homeOf(host.record)}/Orbel/Vault/${path}` : path,
            isWithinWorkspace: false,
            description: asText(args.description) ?? 'Save the file',
            ...(isVault && { workspaceId: 'vault' }),
          })
        } else {
          host.writeFile(turn.session, path, asText(args.content) ?? '', 'utf8', turn.reply.id)
        }
        return { text: `Saved ${path}`, summary: `Write ${path}` }
      },
    },
    {
      name: 'file_read',
      description: 'Read a text file of this task.',
      parameters: parameterSchema({ path: TEXT }),
      run(args, { turn }) {
        const path = requiredText(args, 'path')
        const file = turn.session.files.find((known) => known.path === path)
        if (!file) throw new Error('There is no such file.')
        return { text: file.content, summary: `Read ${path}` }
      },
    },
    {
      name: 'file_list',
      description: 'List the files of this task.',
      parameters: parameterSchema({}),
      run: (_, { turn }) => ({
        text: turn.session.files.map(({ path }) => path).join('\n') || '(no files)',
      }),
    },
  ]
}

/** What only the scripted model gets: none of it happens for real. */
const SCRIPTED_TOOLS: HostTool[] = [
  {
    name: 'web_fetch',
    description: 'Fetch a page.',
    parameters: parameterSchema({ host: TEXT, port: { type: 'number' } }),
    announce: (args) => `Fetch ${asText(args.host)}`,
    async run(args, context) {
      const network = { host: requiredText(args, 'host'), port: Number(args.port) || undefined }
      const description = 'Look up the forecast'
      await demand(context, { operation: 'network', path: network.host, network, description })
      return { text: 'Sunny, 21 °C' }
    },
  },
  {
    name: 'shell.run',
    description: 'Run a command.',
    parameters: parameterSchema({ command: TEXT }),
    announce: (args) => asText(args.command),
    async run(args, context) {
      const command = requiredText(args, 'command')
      await demand(context, {
        operation: 'exec',
        path: command,
        description: 'Run a command',
        exec: {
          tool: 'shell.run',
          command,
          suggestedPrefix: asText(args.prefix),
          reason: asText(args.reason),
          justification: asText(args.justification),
        },
      })
      return { text: 'Done in 0.4 s' }
    },
  },
  {
    name: 'desk.occupy',
    description: 'Another task takes the last slot for a while.',
    parameters: parameterSchema({ seconds: { type: 'number' } }),
    run(args, { host }) {
      host.turns.occupy(Number(args.seconds) * 1000)
      return { text: 'Busy' }
    },
  },
  {
    name: 'desk.leave',
    description: 'The computer is offline for a while.',
    parameters: parameterSchema({ seconds: { type: 'number' } }),
    run(args, { host }) {
      host.goOffline(Number(args.seconds) * 1000)
      return { text: 'Offline' }
    },
  },
  {
    name: 'desk.sample',
    description: 'Write one file of every kind.',
    parameters: parameterSchema({}),
    run(_, { host, turn }) {
      for (const [path, { content, encoding }] of Object.entries(SAMPLE_FILES)) {
        host.writeFile(turn.session, path, content, encoding, turn.reply.id)
      }
      return { text: 'Written', summary: `Write ${Object.keys(SAMPLE_FILES).length} files` }
    },
  },
  {
    name: 'desk.write',
    description: 'Somebody writes into this task at the computer itself.',
    parameters: parameterSchema({ text: TEXT }),
    run(args, { host, turn }) {
      host.writeAtDesk(turn.session, requiredText(args, 'text'))
      return { text: 'Written' }
    },
  },
]

export function hostTools({ settings, questions }: ServerCore): HostTool[] {
  const isScripted = !settings.model
  const { name, description, parameters, announce } = questions.tool
  const askUser: HostTool = {
    name,
    description,
    parameters,
    announce,
    async run(args, { turn }) {
      const questions = parseAskUserQuestions(args)
      const answers = await turn.askUser(questions)
      if (!answers) throw new Error('User cancelled the question.')
      return {
        text: formatAskAnswersForModel(answers),
        summary: askAnswersLine(questions, answers),
      }
    },
  }
  return [askUser, ...fileTools(isScripted), ...(isScripted ? SCRIPTED_TOOLS : [])]
}
