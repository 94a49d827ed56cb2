import { SeededRandom } from '@/foundation/values/seeded-random'
import { isSyncConflictPath } from '@/vault/cycle/rules/path-rules'
import { SimulatedDevice } from './simulated-device'
import { FINE_WEATHER, SimulatedNetwork } from './simulated-network'
import { type Habits, SimulatedUser } from './simulated-user'
import { VirtualTime } from './virtual-time'
import { WordLedger } from './word-ledger'

const MINUTE = 60_000

/** What must never happen; the seed makes it happen again. */
export interface Damage {
  lostWords: string[]
  /** Devices whose notes differ from those of the server. */
  differences: string[]
  /** Conflict copies of a device that had nobody to be in conflict with. */
  needlessCopies: string[]
}

/**
 * Lets up to three devices of one account work on the same few notes while connections fail, apps
 * are killed, disks are full, an agent writes notes on the server, and the server starts again,
 * perhaps with an older state, then gives them time to come to an agreement. The seed decides everything.
 */
export async function simulateSync(seed: number): Promise<Damage> {
  const random = new SeededRandom(seed)
  const time = new VirtualTime()
  const ledger = new WordLedger()
  const network = new SimulatedNetwork(time, random)
  const surroundings = { time, random, network }
  const devices = Array.from({ length: 1 + random.below(3) }, (_, index) => {
    const traits = {
      isPrivate: random.chance(0.3),
      isPhone: random.chance(0.5),
      diskMs: 2 * 500 ** random.next(),
    }
    return new SimulatedDevice(`device ${index + 1}`, surroundings, traits)
  })
  const habits = inventHabits(random)
  const { paceMs } = habits
  const users = devices.map((device) => {
    const actionCount = 10 + random.below(40)
    return new SimulatedUser(device, ledger, habits, actionCount, time, random)
  })
  network.weather = {
    loss: random.next() / 4,
    silence: random.next() / 40,
    delay: random.next() / 5,
    refusal: random.next() / 8,
  }

  const isDeadly = random.chance(0.7)
  for (const [index, device] of devices.entries()) {
    const live = () => {
      device.start()
      void users[index]?.work()
      if (isDeadly) time.after(random.below(20 * paceMs), die)
    }
    const die = () => {
      if (users[index]?.isDone) return
      device.kill()
      time.after(random.below(2 * paceMs), live)
    }
    time.after(random.below(paceMs), live)
  }
  const isRestored = random.chance(0.3)
  const agent = new SeededRandom(-seed)
  const hasFullDisks = agent.chance(0.3)
  const isDelivering = !isRestored && agent.chance(0.5)
  while (users.some((user) => !user.isDone)) {
    const restore = network.backUp()
    if (isDelivering) network.deliver(ledger.newWord())
    for (const device of devices) device.isDiskFull = hasFullDisks && agent.chance(0.2)
    await time.run(paceMs * (1 + random.below(20)))
    if (isRestored && random.chance(0.2)) restore()
  }

  network.weather = FINE_WEATHER
  for (const device of devices) {
    device.isDiskFull = false
    device.sync.setPriorityPath(null)
  }
  await time.run(20 * MINUTE)
  const damage = await findDamage(devices, network, ledger, habits)
  for (const device of devices) device.kill()
  return damage
}

/** As long as disks take them: 255 bytes, of which letters need one to three. */
const LONG_NAMES = ['a', 'é', '笔'].map((letter) => {
  const count = Math.floor(252 / Buffer.byteLength(letter))
  return `${letter.repeat(count)}.md`
})

function inventHabits(random: SeededRandom): Habits {
  // Some people only ever add to their notes: nothing at all may be missing at the end.
  const isCareful = random.chance(0.4)
  const names = random.chance(0.2) ? LONG_NAMES : ['a.md', 'b.md', 'c.md', 'd.md']
  const places = ['', 'home/', 'work/', 'work/plans/'].flatMap((folder) =>
    names.map((name) => folder + name),
  )
  return {
    actions: {
      create: 1 + random.next() * 3,
      append: 1 + random.next() * 5,
      replace: isCareful ? 0 : random.next(),
      rename: random.next() * 2,
      renameFolder: random.next() / 2,
      move: random.next(),
      remove: isCareful ? 0 : random.next() * 2,
      undo: random.next() * 2,
      promote: isCareful ? 0 : random.next(),
      changeSettings: random.next() / 3,
    },
    editsConflictCopies: random.chance(0.3),
    paths: places.slice(random.below(places.length - 1)),
    paceMs: 100 * 1000 ** random.next(),
  }
}

async function findDamage(
  devices: SimulatedDevice[],
  network: SimulatedNetwork,
  ledger: WordLedger,
  { editsConflictCopies }: Habits,
): Promise<Damage> {
  const onServer = network.notes()
  const texts = [...onServer.values()]
  const differences: string[] = []
  const needlessCopies: string[] = []
  for (const device of devices) {
    const notes = await device.notes()
    texts.push(...notes.values())
    for (const path of new Set([...notes.keys(), ...onServer.keys()])) {
      const [here, there] = [notes.get(path), onServer.get(path)]
      // A new note is not uploaded before there is something in it.
      if (here === '' && there === undefined) continue
      if (editsConflictCopies && isSyncConflictPath(path)) continue
      if (isSyncConflictPath(path) && devices.length === 1) needlessCopies.push(path)
      if (here !== there) differences.push(`${device.name}: ${path} is "${here}", not "${there}"`)
    }
  }
  return { lostWords: ledger.missingFrom(texts), differences, needlessCopies }
}
