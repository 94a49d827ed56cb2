import { mayUse } from '../agent/agent-tool'
import { WITHOUT_BUTLER } from '../agent/app-guide'
import type { ServerCore } from '../core/server-core'
import { registerButler } from './butler-routes'
import { registerOrbelDetails } from './orbel-detail-routes'
import { OrbelStore } from './orbel-store'
import { voiceOf } from './orbel-voice'
import { registerOwnOrbels } from './own-orbel-routes'
import { hasSkillFor } from './skills'
import { registerTimers } from './timer-routes'
import { Timers } from './timers'

const LOOK_MS = 1000

/** The agents of a user, each with a soul and a home chat. */
export function registerOrbels(core: ServerCore): void {
  const orbels = new OrbelStore(core)
  core.instructions.push((chat) => {
    const orbel = orbels.of(chat)
    return orbel && voiceOf(orbel)
  })
  core.toolRules.push((toolName, chat) => {
    const orbel = orbels.of(chat)
    return !orbel || hasSkillFor(orbel, toolName)
  })
  // Before the routes that take the id of an orbel in the same place.
  registerButler(core, orbels)
  registerOwnOrbels(core, orbels)
  registerOrbelDetails(core, orbels)

  const timers = new Timers(core, orbels)
  registerTimers(core, orbels, timers)
  const timerTools = [timers.setTool, timers.pauseTool, timers.deleteTool]
  core.tools.push(...timerTools)
  core.deviceTools.push(...timerTools)
  core.toolRules.push(
    (toolName, chat) =>
      !toolName.startsWith('reminder.') || orbels.keeperOf(chat)?.timersEnabled === true,
  )
  core.instructions.push((chat) =>
    mayUse(timers.deleteTool.name, chat, core) ? timers.promptFor(chat) : undefined,
  )
  core.instructions.push((chat) =>
    !orbels.keeperOf(chat) && mayUse('memory.read', chat, core) ? WITHOUT_BUTLER : undefined,
  )
  // No screen switches them off for the butler. Those of older servers had none.
  for (const account of core.accounts.all()) {
    const butler = orbels.butlerOf(account)
    if (butler && !butler.timersEnabled) orbels.change(account, butler, { timersEnabled: true })
  }
  core.state.repeat(LOOK_MS, () => {
    for (const account of core.accounts.all()) {
      for (const orbel of orbels.active(account)) timers.runDue(account, orbel)
    }
  })
}
