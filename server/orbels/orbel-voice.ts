import { CATALOG } from './catalog'
import type { StoredOrbel } from './orbel-store'

/** A slider this close to the middle leaves the style to the soul. */
const BALANCED = 10

/** What the agent is told in the home chat of an orbel, so that it speaks as that orbel. */
export function voiceOf(orbel: StoredOrbel): string | undefined {
  if (!orbel.soul) return undefined
  return [`In this chat you are ${orbel.name}.`, orbel.soul, styleOf(orbel)]
    .filter(Boolean)
    .join('\n\n')
}

function styleOf({ styleTraits }: StoredOrbel): string {
  const wishes = styleTraits.flatMap(({ dimensionId, value }) => {
    const dimension = CATALOG.styleDimensions.find(({ id }) => id === dimensionId)
    if (!dimension || Math.abs(value - 50) < BALANCED) return []
    const [pole, other] = [dimension.left.en, dimension.right.en].map((name) => name.toLowerCase())
    return value < 50 ? `${pole} rather than ${other}` : `${other} rather than ${pole}`
  })
  return wishes.length > 0 ? `Your style: ${wishes.join(', ')}.` : ''
}
