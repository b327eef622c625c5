/*
 * Sends requests through the worker's entry and compares the complete list of replies, so an empty
 * list means that nothing was posted.
 */
import { deflate } from 'pako'
import { expect, test } from 'vitest'
import type { WorkerReply, WorkerRequest } from '../shared/protocol'
import { workerMain } from './workerMain'

async function repliesTo(request: object): Promise<WorkerReply[]> {
  const replies: WorkerReply[] = []
  await workerMain(request as WorkerRequest, {
    post: (reply) => replies.push(reply),
    fetch: () => Promise.reject(new Error('nothing to fetch')),
  })
  return replies
}

/**
 * The bytes of `["é"]` with é as the single byte 0xe9, deflated and written as base64. In UTF-8
 * that byte could not stand alone, so the expected é shows that bytes are read as characters one
 * by one.
 */
const delta = btoa(String.fromCharCode(...deflate(new Uint8Array([...'["', 0xe9, ...'"]'].map(byteOf)))))

function byteOf(character: string | number): number {
  return typeof character === 'number' ? character : character.charCodeAt(0)
}

// `toString` is there because every plain object inherits it: a lookup that didn't ask for own
// keys would find a handler.
test.each([
  [
    'a delta',
    { operation: 'DECOMPRESS_DELTA', delta, cbId: 7, index: 3 },
    [{ cbId: 7, index: 3, res: ['é'] }],
  ],
  ['a damaged delta', { operation: 'DECOMPRESS_DELTA', delta: '?', cbId: 7, index: 3 }, []],
  ['a reserved operation', { operation: 'POPULATE_CACHE' }, []],
  ['an unknown operation', { operation: 'toString' }, []],
  ['no operation', {}, []],
  ['a drawing without bytes', { operation: 'PARSE_Q2D', url: 'a.q2d' }, [null]],
])('%s', async (_, request, replies) => {
  expect(await repliesTo(request)).toEqual(replies)
})
