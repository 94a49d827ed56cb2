import { expect, test } from 'vitest'
import { formatByteSize, formatBytes, formatDeliveryBytes } from './byte-sizes'

test.each([
  [1023, '1023 B', '1023 B', '1023 B'],
  [1536, '1.5 KB', '1.5 KB', '1.5 KB'],
  [10_240, '10.0 KB', '10.0 KB', '10 KB'],
  [1_048_576, '1.0 MB', '1.0 MB', '1.0 MB'],
  [1_073_741_824, '1024.0 MB', '1.00 GB', '1024 MB'],
  [-5, '-5 B', '0 B', ''],
])('%d bytes in a list, of an account, on a card', (bytes, list, account, card) => {
  expect([formatBytes(bytes), formatByteSize(bytes), formatDeliveryBytes(bytes)]).toEqual([
    list,
    account,
    card,
  ])
})
