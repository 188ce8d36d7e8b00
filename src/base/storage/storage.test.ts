/*
 * Checks that reading, writing and removing answer with null or false, and don't throw, when the
 * store refuses everything or is absent.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { readStoredText, removeStoredText, type TextStore, writeStoredText } from './storage.ts'

// Gives `console.error` back even when a test fails halfway.
afterEach(() => vi.restoreAllMocks())

test('a storage that fails is reported once and breaks nothing', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const refuse = () => {
    throw new DOMException('full', 'QuotaExceededError')
  }
  const full: TextStore = { getItem: refuse, setItem: refuse, removeItem: refuse }
  expect(readStoredText(full, 'key')).toBe(null)
  expect(writeStoredText(full, 'key', 'text')).toBe(false)
  // Counted before the removal, which logs too; the failed read stayed silent.
  expect(log).toHaveBeenCalledTimes(1)
  expect(removeStoredText(full, 'key')).toBe(false)
})

test('without a storage nothing is read and nothing stored', () => {
  expect([readStoredText(null, 'key'), writeStoredText(null, 'key', 'text')]).toEqual([null, false])
})
