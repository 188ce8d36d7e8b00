/*
 * Plays a scripted series of plans through the asking loop and checks the questions, the stored
 * plan and the number of plans made.
 */
import { expect, test } from 'vitest'
import { storeWithRoom } from './room_question.ts'

test.each([
  ['there is room', [''], []],
  ['nothing changes meanwhile', ['a', 'a'], ['a']],
  ['another window saves something', ['a', 'b', 'b'], ['a', 'b']],
  ['another window makes room', ['a b', 'b'], ['a b']],
  ['there is all the room by then', ['a', ''], ['a']],
])('the user is asked about each that goes once: %s', async (_when, leaving, asked) => {
  const questions: string[] = []
  const left = [...leaving]
  // The filter turns an empty text into no ids, so that plan is stored without a question.
  const stored = await storeWithRoom(
    () => ({ leavingIds: left.shift()!.split(' ').filter(Boolean) }),
    async ({ leavingIds }) => questions.push(leavingIds.join(' ')) > 0,
    ({ leavingIds }) => leavingIds.join(' '),
  )
  // An empty `left` proves that every listed plan was used.
  expect([questions, stored, left]).toEqual([asked, leaving.at(-1), []])
})
