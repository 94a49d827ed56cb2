import type { MiddlewareHandler } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { ApiError } from '../api-error'

const MB = 1024 ** 2

/** Six pictures as the camera made them, written as text. */
const LARGEST_BYTES = 100 * MB
const LARGEST_STRANGERS_BYTES = 64 * 1024

/** What anybody may send, signed in or not. */
const STRANGERS_PATHS = ['/api/client/login', '/api/auth/']

function refuse(): never {
  throw new ApiError(413, 'That is more than this server takes', 'BODY_TOO_LARGE')
}

const limitTo = (maxSize: number): MiddlewareHandler => {
  const count = bodyLimit({ maxSize, onError: refuse })
  return (c, next) => {
    const announced = c.req.header('content-length')
    if (announced === undefined || c.req.header('transfer-encoding')) return count(c, next)
    return Number(announced) <= maxSize ? next() : refuse()
  }
}

const limitStrangers = limitTo(LARGEST_STRANGERS_BYTES)
const limitAll = limitTo(LARGEST_BYTES)

/** A body is read into memory whole before anybody looks at it. */
export const limitBodies: MiddlewareHandler = (c, next) => {
  const isStrangers = STRANGERS_PATHS.some((path) => c.req.path.startsWith(path))
  return isStrangers ? limitStrangers(c, next) : limitAll(c, next)
}
