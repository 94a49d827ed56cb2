import {
  isCreditBudgetError,
  isProviderQuotaError,
  isProviderRateLimitError,
} from '@/api/model-errors/kinds'

/** These texts are Chinese in every language of the app; see computer-texts.ts. */
const CODE_TEXTS = new Map([
  ['host_timeout', '电脑没有及时响应，请稍后再试。'],
  ['host_offline', '电脑不在线，请确认已打开远程访问。'],
  ['host_replaced', '电脑连接已更换，请重新检测。'],
  ['not_bound', '请先选择一台电脑。'],
])

const codeOf = (text: string) => text.trim().toLowerCase()

/** A harness may write the code of a failure where the text of a reply belongs. */
export const isHarnessErrorCode = (text: string): boolean =>
  CODE_TEXTS.has(codeOf(text)) || codeOf(text) === 'unauthorized'

/** What the user reads of a reply or a request that failed. */
export function computerErrorText(error: string): string {
  const known = CODE_TEXTS.get(codeOf(error))
  if (known) return known
  const text = error.trim()
  if (isCreditBudgetError(undefined, text)) {
    return '本月 credit 已超限，暂时无法继续对话。请下月再试，或联系管理员增加额度。'
  }
  if (isProviderQuotaError(undefined, text)) {
    return '当前模型因上游厂商容量/额度暂时不可用，请换一个模型再试。'
  }
  if (isProviderRateLimitError(undefined, text)) return '模型服务正忙（限流），请稍后再试。'
  return error
}
