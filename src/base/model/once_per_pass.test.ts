/*
 * Changes pass and subject under one memoized question and logs each real lookup.
 */
import { expect, test } from 'vitest'
import { oncePerPass } from './once_per_pass.ts'

test('an answer holds for one pass and one subject', () => {
  let [pass, subject]: [object | null, string[]] = [{}, ['a']]
  const asked: string[] = []
  const ask = oncePerPass(
    () => pass,
    () => subject,
    ([name]) => asked.push(name!),
  )
  expect([ask(), ask()]).toEqual([1, 1])
  subject = ['b']
  ask()
  pass = {}
  ask()
  pass = null
  ask()
  ask()
  // Asked twice in one pass, 'a' is logged once; without a pass both calls log.
  expect(asked).toEqual(['a', 'b', 'b', 'b', 'b'])
})
