import type { Locale } from '@/foundation/i18n/locale'

export type SecretProvider =
  'generic' | 'tencent' | 'aliyun' | 'aws' | 'anthropic' | 'openai' | 'github' | 'slack' | 'google'

export interface SecretKindRule {
  id: string
  provider: SecretProvider
  /** Chinese. */
  label: string
  labelEn: string
  /** Global; a group named "value" holds the secret where the match has more around it. */
  pattern: RegExp
  /** Names an account or key pair, but is no secret by itself. */
  identifier?: true
}

/** What may stand between the name of a secret and its value. */
const SEPARATORS = String.raw`["'\s:：=]*`
const JSON_START = 'eyJ[\\w-]{8,}'

/** In the order that decides which kind a text is when two fit alike. */
export const SECRET_KIND_RULES: readonly SecretKindRule[] = [
  {
    id: 'private_key',
    provider: 'generic',
    label: '私钥',
    labelEn: 'Private key',
    pattern:
      /-----BEGIN (?:[A-Z0-9]+ )*PRIVATE KEY-----(?:[\s\S]*?-----END (?:[A-Z0-9]+ )*PRIVATE KEY-----|[\s\S]*)/g,
  },
  {
    id: 'tencent_secret_id',
    provider: 'tencent',
    label: '腾讯云 SecretId',
    labelEn: 'Tencent Cloud SecretId',
    pattern: /\bAKID[A-Za-z0-9]{32}(?![A-Za-z0-9])/g,
    identifier: true,
  },
  {
    id: 'aliyun_access_key_id',
    provider: 'aliyun',
    label: '阿里云 AccessKey ID',
    labelEn: 'Alibaba Cloud AccessKey ID',
    pattern: /\bLTAI[A-Za-z0-9]{12,24}(?![A-Za-z0-9])/g,
    identifier: true,
  },
  {
    id: 'aws_access_key_id',
    provider: 'aws',
    label: 'AWS Access Key ID',
    labelEn: 'AWS Access Key ID',
    pattern: /\b(?:AKIA|ASIA)[A-Z0-9]{16}(?![A-Z0-9])/g,
    identifier: true,
  },
  {
    id: 'anthropic_key',
    provider: 'anthropic',
    label: 'Anthropic API Key',
    labelEn: 'Anthropic API key',
    pattern: /\bsk-ant-[\w-]{20,}/g,
  },
  {
    id: 'openai_style_key',
    provider: 'openai',
    label: 'API Key（sk-）',
    labelEn: 'API key (sk-)',
    pattern: /\bsk-(?:proj-|svcacct-|admin-)?[\w-]{20,}/g,
  },
  {
    id: 'github_token',
    provider: 'github',
    label: 'GitHub Token',
    labelEn: 'GitHub token',
    pattern: /\b(?:gh[pousr]_[A-Za-z0-9]{36,}|github_pat_\w{22,})/g,
  },
  {
    id: 'slack_token',
    provider: 'slack',
    label: 'Slack Token',
    labelEn: 'Slack token',
    pattern: /\bxox[baprs]-[A-Za-z0-9-]{10,}/g,
  },
  {
    id: 'google_api_key',
    provider: 'google',
    label: 'Google API Key',
    labelEn: 'Google API key',
    pattern: /\bAIza[\w-]{35}(?![\w-])/g,
  },
  {
    id: 'jwt',
    provider: 'generic',
    label: 'JWT 令牌',
    labelEn: 'JWT',
    pattern: new RegExp(`\\b${JSON_START}\\.${JSON_START}\\.[\\w-]{8,}`, 'g'),
  },
  {
    id: 'secret_key_context',
    provider: 'generic',
    label: 'SecretKey',
    labelEn: 'SecretKey',
    pattern: new RegExp(
      `(?:\\bsecret[\\s_-]*key|\\bsk\\b|密钥)${SEPARATORS}(?<value>[a-z0-9]{32})(?![a-z0-9])`,
      'gi',
    ),
  },
  {
    id: 'access_key_secret_context',
    provider: 'generic',
    label: 'AccessKey Secret',
    labelEn: 'AccessKey secret',
    pattern: new RegExp(
      `\\b(?:access[\\s_-]*key[\\s_-]*secret|secret[\\s_-]*access[\\s_-]*key)${SEPARATORS}(?<value>[a-z0-9/+]{30,40})(?![a-z0-9/+])`,
      'gi',
    ),
  },
  {
    id: 'bearer_token',
    provider: 'generic',
    label: 'Bearer Token',
    labelEn: 'Bearer token',
    pattern: /\bBearer\s+(?<value>[\w.~+/-]{20,}=*)/g,
  },
  {
    id: 'assigned_secret',
    provider: 'generic',
    label: 'API Key / Token',
    labelEn: 'API key / token',
    pattern:
      /\b(?:api[_-]?key|secret[_-]?key|access[_-]?token|auth[_-]?token|client[_-]?secret|private[_-]?token)\b["']? *[:：=] *["']?(?<value>[\w./+=-]{16,})/gi,
  },
]

/** What a secret is called that was found beside the identifier of this provider. */
export const PROVIDER_SECRET_LABELS: Partial<
  Record<SecretProvider, Pick<SecretKindRule, 'label' | 'labelEn'>>
> = {
  tencent: { label: '腾讯云 SecretKey', labelEn: 'Tencent Cloud SecretKey' },
  aliyun: { label: '阿里云 AccessKey Secret', labelEn: 'Alibaba Cloud AccessKey secret' },
  aws: { label: 'AWS Secret Access Key', labelEn: 'AWS secret access key' },
}

export function secretKindLabel(ruleId: string, locale: Locale, fallback: string): string {
  const rule = SECRET_KIND_RULES.find(({ id }) => id === ruleId)
  if (!rule) return fallback
  return locale === 'zh' ? rule.label : rule.labelEn
}
