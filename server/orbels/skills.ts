import type { CatalogSkill } from '@/api/orbels/cloud-orbel-catalog'
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'

interface Skill extends CatalogSkill {
  /** The names of its tools begin with one of these. */
  tools: string[]
}

const skill = (id: string, en: string, zh: string, ...tools: string[]): Skill => ({
  id,
  label: { en, zh },
  selectable: true,
  tools,
})

/** What an orbel may be able to do. Tools outside of these are for everybody. */
const SKILLS: Skill[] = [
  skill('files', 'Write files for you', '替你写文件', 'workspace.'),
  skill('tasks', 'Work in the background', '在后台干活', 'task.'),
  skill('recall', 'Search your earlier chats', '查找以前的对话', 'chats.'),
  skill('numbers', 'Calculate exactly', '精确计算', 'math.', 'text.'),
  skill('keys', 'Ask for keys it needs', '索要需要的密钥', 'secret.'),
]

export const CATALOG_SKILLS: CatalogSkill[] = SKILLS.map(({ tools: _, ...about }) => about)

export function hasSkillFor(
  { kind, skillIds }: Pick<CloudOrbelRecord, 'kind' | 'skillIds'>,
  toolName: string,
): boolean {
  const needed = SKILLS.find(({ tools }) => tools.some((begin) => toolName.startsWith(begin)))
  return !needed || kind === 'butler' || skillIds.includes(needed.id)
}
