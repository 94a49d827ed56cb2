/** What the user reads of a failure whose reason is known; by these texts it is recognised again. */

export const CREDIT_LIMIT_MESSAGE = 'Your monthly credit limit has been exceeded.'

export const CONTENT_FILTERED_MESSAGE =
  "The model provider's content moderation blocked this reply. Please rephrase or switch to another model."

export const SERVICE_UNAVAILABLE_MESSAGE =
  'Service temporarily unavailable. Please retry. If it keeps happening, copy the IDs below and contact support.'

export const PROVIDER_QUOTA_MESSAGE =
  'The selected model is temporarily unavailable due to upstream provider capacity/quota. Please switch to another model.'

export const RATE_LIMIT_MESSAGE =
  'The model provider is rate-limiting requests. Please retry shortly.'

export const CONTEXT_OVERFLOW_FIRST_TURN_MESSAGE =
  '抱歉，模型发生了上下文不足的异常，请换模型重试或向管理员反馈。'
