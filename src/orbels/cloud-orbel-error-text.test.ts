import { expect, test } from 'vitest'
import { CloudOrbelApiError } from '@/api/orbels/cloud-orbel-request'
import type { Translate } from '@/foundation/i18n/translate'
import { cloudOrbelErrorText } from './cloud-orbel-error-text'

const t: Translate = (key) => key

test.each([
  [new CloudOrbelApiError('系统维护中', 503), 'orbels.cloud.maintenance'],
  [new CloudOrbelApiError('Try later', 503), 'network.offline_banner'],
  [new Error('Failed to fetch'), 'network.offline_banner'],
  [
    new Error("Error invoking remote method 'orbels': Error: CloudOrbelApiError: Name taken"),
    'Name taken',
  ],
  [new CloudOrbelApiError('HTTP 429', 429), 'network.refused.429'],
  [new CloudOrbelApiError(' ', 400), 'orbels.cloud.list_failed'],
  [
    Object.assign(new Error('云端奥贝需要登录 Orbel 账号。'), { code: 'CLOUD_SIGN_IN_REQUIRED' }),
    'orbels.cloud.unavailable',
  ],
])('%s', (error, text) => expect(cloudOrbelErrorText(error, t)).toBe(text))
