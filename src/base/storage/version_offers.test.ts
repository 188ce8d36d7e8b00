/*
 * Follows offers from open to answered through an in-memory store, then reads a damaged record.
 */
import { expect, test } from 'vitest'
import { createTextStore } from '../../../tests/support/text_store.ts'
import { noteAnswered, openOffers } from './version_offers.ts'

const offerOf = (size: number, id: string, name = 'LB.3dm') => ({
  item: id,
  id,
  file: { name, size, lastModified: size },
})

test('an offer stands until it is answered, and what one version took over is offered to the next', () => {
  const store = createTextStore()
  const [first, second] = [offerOf(1, 'a'), offerOf(1, 'b')]
  expect(openOffers(store, [first, second], ['own'])).toEqual([first, second])
  expect(openOffers(store, [first, second], ['b'])).toEqual([first])
  noteAnswered(store, [first, second])
  // The copy number is not part of an answer, so "LB(1).3dm" of size 1 is already answered.
  expect(openOffers(store, [offerOf(1, 'a', 'LB(1).3dm'), second], [])).toEqual([])
  const [handedOn, copy] = [offerOf(2, 'a'), offerOf(3, 'a')]
  // `first` is dropped as answered without claiming its id, so `handedOn` with the same id still
  // gets through. That one claims "a", and `copy` falls out as a duplicate.
  expect(openOffers(store, [first, handedOn, copy], [])).toEqual([handedOn])
})

test('damaged answers count as none', () => {
  expect(
    openOffers(createTextStore({ 'tavik-answered-offers-v1': '{' }), [offerOf(1, 'a')], []),
  ).toHaveLength(1)
})
