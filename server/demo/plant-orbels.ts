import type { Account } from '../account/accounts'
import type { ServerCore } from '../core/server-core'
import { OrbelStore } from '../orbels/orbel-store'
import { messageTimes } from './plant-chats'
import { plantDemoMemory } from './plant-memory'

interface DemoOrbel {
  name: string
  avatarId: string
  soul: string
  style: Record<string, number>
  skillIds: string[]
  /** The app lists first whom the user talked with last. */
  hoursAgo: number
  /** What was said in its home chat, the orbel first. */
  talk: string[]
}

const ORBELS: DemoOrbel[] = [
  {
    name: 'Ada',
    avatarId: 'fig1-squircle-green-half-dot-smile-glasses',
    soul: 'You are an editor who loves plain words. Cut what says nothing, keep what sounds like the writer, and give the reason for each change in a few words. Never rewrite a text that is good enough.',
    style: { verbosity: 20, directness: 80 },
    skillIds: ['files', 'recall'],
    hoursAgo: 2,
    talk: [
      "Hi, I'm Ada. Show me a text and tell me who will read it.",
      'A note to my neighbours: "I would like to kindly inform you that due to renovation works there may possibly be some noise on Saturday."',
      '> We are renovating on Saturday, 10 to 4. It will be loud. Sorry, and thank you!\n\nNeighbours need the day, the hours and a kind word. The rest said nothing.',
    ],
  },
  {
    name: '小满',
    avatarId: 'mira',
    soul: '你是一位会过日子的做饭搭子。先问冰箱里有什么，再给做法；步骤不超过五步，能省一个锅就省一个锅。不推销新厨具，也不讲大道理。',
    style: { warmth: 75, humor: 65 },
    skillIds: ['numbers'],
    hoursAgo: 20,
    talk: [
      '你好，我是小满。冰箱里还剩什么？',
      '两个番茄、三个鸡蛋，还有昨天的米饭。',
      '那就来一锅**番茄蛋泡饭**，一口锅，十分钟：\n\n1. 鸡蛋炒散，盛出。\n2. 番茄切块炒出汁，加一碗水。\n3. 水开后下米饭，煮三分钟。\n4. 鸡蛋回锅，撒盐和葱花。',
    ],
  },
]

/** Gives a new account its butler and two orbels that somebody has talked with. */
export function plantDemoOrbels(core: ServerCore, account: Account): void {
  const { chats } = core
  const orbels = new OrbelStore(core)
  orbels.createButler(account)
  for (const { name, avatarId, soul, style, skillIds, hoursAgo, talk } of ORBELS) {
    const styleTraits = Object.entries(style).map(([dimensionId, value]) => ({
      dimensionId,
      value,
    }))
    const { homeSessionId } = orbels.create(account, soul, {
      name,
      avatarId,
      styleTraits,
      skillIds,
      timersEnabled: true,
    })
    const home = chats.get(account.id, homeSessionId)
    const timeOf = messageTimes(hoursAgo)
    talk.forEach((content, index) => {
      const isReply = index % 2 === 0
      chats.add(home, {
        role: isReply ? 'assistant' : 'user',
        content,
        createdAt: timeOf(index),
        ...(isReply && { turnOutcome: 'complete' }),
      })
    })
    home.updatedAt = timeOf(talk.length)
    home.lastReadOrdinal = home.nextOrdinal - 1
    chats.save(home)
  }
  plantDemoMemory(core, account)
}
