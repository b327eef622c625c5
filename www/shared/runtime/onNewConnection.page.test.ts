import { expect, test } from 'vitest'
import { onNewConnection } from './onNewConnection'

test('a new entry passes a gateway that knows the page by its login', async () => {
  const ask = async (from: Window) => ({ status: from === window ? 200 : 401, text: '' })
  expect(await onNewConnection(location.href, ask)).toMatchObject({ status: 200 })
})
