/*
 * Checks the order in which `latest` asks and takes answers. `start` keeps the callback of each
 * question, so a test decides when, how often and with what an answer comes.
 */
import { expect, test } from 'vitest'
import { latest } from './latest'

/** Questions that are asked, and the answers that count. The test answers them itself. */
function start() {
  const asked = new Map<string, (answer?: string) => void>()
  const taken: string[] = []
  const questions = latest<string, string>(
    (question, answered) => asked.set(question, answered),
    (answer, question) => taken.push(`${question}: ${answer}`),
  )
  const answer = (question: string, text?: string) => asked.get(question)?.(text)
  return { ...questions, asked, taken, answer }
}

test('of several questions the last one is asked next, and only its answer counts', () => {
  const { ask, answer, asked, taken } = start()
  for (const question of ['a', 'b', 'c']) ask(question)
  expect([...asked.keys()]).toEqual(['a'])
  answer('a', '1')
  // A second answer to the same question changes nothing, since `c` is on its way by now.
  answer('a', '1')
  // `b` was never asked, because `c` took its place while waiting.
  expect([...asked.keys()]).toEqual(['a', 'c'])
  answer('c')
  expect(taken).toEqual(['c: undefined'])
})

test('after a cancel an answer on its way is lost, and a new question waits for nothing', () => {
  const { ask, answer, cancel, taken } = start()
  ask('a')
  ask('b')
  cancel()
  ask('c')
  // Comes after the cancel, so it neither counts nor brings up `b`.
  answer('a', '1')
  answer('c', '3')
  expect(taken).toEqual(['c: 3'])
})
