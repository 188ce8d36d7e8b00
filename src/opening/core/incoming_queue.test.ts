/*
 * Checks the order, limit and duplicate rules of the queue with an open function that records each
 * url and fails for file 13.
 */
import { expect, test, vi } from 'vitest'
import { createIncomingQueue } from './incoming_queue.ts'

const file = (number: number) => ({ url: `/in/${number}`, recentId: `id-${number}` })

function startQueue({ busy = false } = {}) {
  const opened: string[] = []
  const onDropped = vi.fn()
  const onFailure = vi.fn()
  // Tests change this object later, and isOpening reads it afresh at each call.
  const state = { busy }
  const queue = createIncomingQueue({
    open: async ({ url }) => {
      opened.push(url)
      await Promise.resolve()
      if (url === '/in/13') throw new Error('broken')
    },
    isOpening: () => state.busy,
    onDropped,
    onFailure,
  })
  return { queue, opened, onDropped, onFailure, state }
}

test('files that arrive during a load wait, and the ninth pushes the oldest out', async () => {
  const { queue, opened, onDropped, state } = startQueue({ busy: true })
  for (let number = 1; number <= 9; number++) queue.add(file(number))
  // File 9 still waits, so its repeat is ignored and pushes nothing out.
  queue.add(file(9))
  expect(opened).toEqual([])
  expect(onDropped).toHaveBeenCalledExactlyOnceWith(file(1))
  expect(queue.holdsSameCopy(file(1))).toBe(false)
  expect(queue.holdsSameCopy(file(2))).toBe(true)

  state.busy = false
  // Clearing busy starts nothing by itself; the queue moves on only when drain or add is called.
  await queue.drain()
  expect(opened).toEqual([2, 3, 4, 5, 6, 7, 8, 9].map((number) => `/in/${number}`))
})

test('the file being opened is not taken twice, and a failure does not hold up the next one', async () => {
  const { queue, opened, onFailure } = startQueue()
  queue.add(file(13))
  // The first add has already called open, so 13 is current and its repeat is refused by url.
  queue.add(file(13))
  queue.add(null)
  queue.add({ url: '' })
  queue.add(file(2))
  await expect.poll(() => opened).toEqual(['/in/13', '/in/2'])
  expect(onFailure).toHaveBeenCalledOnce()
})
