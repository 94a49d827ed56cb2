import type { MiniprogTranslate } from '../texts/use-miniprog-t'

export const miniprogHostLabel = (host: string, t: MiniprogTranslate): string =>
  host === 'web' || host === 'desktop' ? t(`miniprog.cap.host.${host}`) : host
