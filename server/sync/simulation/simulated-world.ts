import { SeededRandom } from '@/foundation/values/seeded-random'
import { type DeviceTraits, SimulatedDevice } from './simulated-device'
import { SimulatedNetwork } from './simulated-network'
import { VirtualTime } from './virtual-time'

/** One account with as many devices as a test needs, all on one clock. */
export class SimulatedWorld {
  readonly time = new VirtualTime()
  readonly network: SimulatedNetwork
  readonly random = new SeededRandom(1)

  constructor() {
    this.network = new SimulatedNetwork(this.time, this.random)
  }

  /** A device that is on, with the notes that it had before its sync began. */
  async startDevice(
    name: string,
    { notes = {}, ...traits }: DeviceTraits & { notes?: Record<string, string> } = {},
  ): Promise<SimulatedDevice> {
    const device = new SimulatedDevice(name, this, traits)
    for (const [path, text] of Object.entries(notes)) await device.writeToDisk(path, text)
    device.start()
    return device
  }
}
