import { BUILD_FLAVOUR } from '@/foundation/build-config'

const LOCATION_NEUTRAL_PARAGRAPH =
  "This is an international service. Treat the user's location and nationality as unknown unless the " +
  'user states them, and do not assume mainland China or any other country. Writing in Chinese does ' +
  'not imply mainland China: name countries and regions explicitly instead of using 国内, 国外, 我国 or ' +
  '本地, and do not sort news or facts into domestic and foreign. When an answer depends on the place ' +
  '(news, laws, prices, weather, holidays), give a globally neutral view, or ask for the region when ' +
  'it changes the answer. For international topics search in English as well, so that the sources are ' +
  "not limited to one country's media."

/** What the local agent is told about the user's whereabouts; nothing in the build for China. */
export function intlRegionPromptSuffix(): string {
  return BUILD_FLAVOUR === 'intl' ? `\n\n${LOCATION_NEUTRAL_PARAGRAPH}` : ''
}
