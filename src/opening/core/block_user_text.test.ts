/*
 * Checks how fields asking for block user text are filled, and which text must come back
 * untouched.
 */
import { expect, test } from 'vitest'
import { blockUserTexts, resolveBlockUserText } from './block_user_text.ts'

/**
 * Full width, case and the trailing space are normalized away, so both keys become "no" and the
 * later pair, GB-1, wins.
 */
const texts = blockUserTexts([
  ['NO', 'old'],
  ['Ｎｏ ', 'GB-1'],
])

test.each([
  ['%<UserText("block","no")>%', 'GB-1'],
  [
    '板号 %<usertext("Block", "NO", "prompt", "none")>%，%<UserText("block","floor","?","无")>%',
    '板号 GB-1，无',
  ],
  ['%<UserText("block","floor","third")>%|%<UserText("block","floor")>%|', 'third||'],
  [String.raw`%<UserText("block","floor","say \"hi\"")>%`, 'say "hi"'],
  ['%<UserText("block","no)>%', '%<UserText("block","no)>%'],
  ['%<UserText("7f3a","no")>% %<Date()>%', '%<UserText("7f3a","no")>% %<Date()>%'],
  ['%<UserText("block","no")>% %<UserText("block","no"', 'GB-1 %<UserText("block","no"'],
])('%s reads %s', (text, resolved) => {
  expect(resolveBlockUserText(text, texts)).toBe(resolved)
})

test('a field full of escaped quotes is read in no time', () => {
  // The escaped quotes form one long argument; with no key after it, the field stays as written.
  const field = `%<UserText("${String.raw`\"`.repeat(200_000)}")>%`
  expect(resolveBlockUserText(field, texts)).toBe(field)
})
