/*
 * Drives `fGetData` at two depths: a mocked `fetch` shows the address and how real answers fail, a
 * mocked `runtime.get` shows time limits, repeated questions and statuses. Notices are read from
 * the toast in the document, as a user would see them.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { runtime } from '../runtime/runtime'
import { fGetData } from './fGetData'

afterEach(() => vi.restoreAllMocks())

const toast = () => document.querySelector('.van-toast')?.textContent

test('fields travel as one query, a missing value as an empty text', async () => {
  const fetch = vi.spyOn(window, 'fetch').mockResolvedValue(new Response('{"success":true}'))
  const reply = await fGetData('getTaskList', { type: '进度', id: 0, projectno: undefined, title: 'a&b=c+d' })
  expect(reply).toMatchObject({ success: true })
  expect(fetch.mock.calls[0]?.[0]).toBe(
    `${location.origin}/functions?action=getTaskList&type=%E8%BF%9B%E5%BA%A6&id=0&projectno=&title=a%26b%3Dc%2Bd`,
  )
})

test('a change has more time than a question, and the page says that it is under way', async () => {
  const get = vi.spyOn(runtime, 'get').mockResolvedValue({ status: 200, text: '{}' })
  await fGetData('getTaskList')
  // Only the first try gets the full 10,000 ms; a second one would get 9000.
  expect(get.mock.calls[0][1]).toBe(10_000)

  let answer = (_: { status: number; text: string }) => {}
  get.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const reply = fGetData('addTask')
  expect(get.mock.calls[1][1]).toBe(15_000)
  // Polled, since the notice comes only after 300 ms of waiting.
  await expect.poll(toast).toBe('正在提交...')
  answer({ status: 200, text: '{"success":true}' })
  expect(await reply).toMatchObject({ success: true })
  // No polling needed: the notice is taken away before the reply is handed on.
  expect(toast()).toBeUndefined()
})

test('an error of the kind that blames the request is a refusal, as the server has carried out nothing', async () => {
  const get = vi.spyOn(runtime, 'get').mockResolvedValue({ status: 400, text: '' })
  expect(await fGetData('addTask')).toMatchObject({ success: false, message: '服务器错误（400）' })
  get.mockResolvedValue({ status: 502, text: '' })
  // 502 lies outside 400 to 499, so whether the change was carried out stays open and the answer
  // is null. The empty callback takes the place of the toast.
  expect(await fGetData('addTask', {}, () => {})).toBeNull()
})

test('a question without an answer is soon asked a second time, and the earlier answer counts', async () => {
  const never = new Promise<never>(() => {})
  // The first try never settles, so after 1000 ms a second one starts and its answer wins.
  const get = vi.spyOn(runtime, 'get').mockReturnValueOnce(never)
  get.mockResolvedValue({ status: 200, text: '{"success":true}' })
  const reply = fGetData('getTaskList')
  await expect.poll(toast).toBe('正在加载...')
  expect(await reply).toMatchObject({ success: true })
  expect(get).toHaveBeenCalledTimes(2)
})

/** Answers its head at once and never ends its body, as a stalled connection does. */
const stalled = (_: unknown, options?: RequestInit) => {
  const body = new ReadableStream({
    // A hand-made response knows nothing of the signal, so the body has to fail by itself on
    // abort, with the signal's reason.
    start: (stream) => options?.signal?.addEventListener('abort', () => stream.error(options.signal?.reason)),
  })
  return Promise.resolve(new Response(body))
}

// The status counts before the body: the 500 carries a success and still fails. "null" is valid
// JSON but no record.
test.each([
  ['请求超时', stalled],
  ['网络连接失败', () => Promise.reject(new TypeError('Failed to fetch http://server/user?password=1'))],
  ['服务器错误（500）', async () => new Response('{"success":true}', { status: 500 })],
  ['数据格式错误', async () => new Response('<html>')],
  ['数据格式错误', async () => new Response('null')],
])('a failure shows "%s" and answers null', async (text, answer) => {
  vi.spyOn(window, 'fetch').mockImplementation(answer)
  vi.useFakeTimers()
  const reply = fGetData('getAboutUs', { password: '1' })
  // Both tries of the stalled question run out together: 10,000 ms for the first, 1000 + 9000 for
  // the second.
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  expect(await reply).toBeNull()
  await expect.poll(toast).toBe(text)
})
