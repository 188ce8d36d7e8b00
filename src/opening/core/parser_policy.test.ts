/*
 * Covers the choice of a parser channel from file size and device memory, and the recognition of a
 * core that ran out of memory by the function numbers in its stack. Those numbers fit a single
 * build, so one test hashes the installed wasm file and fails as soon as the package brings
 * another. Device answers and errors are made by hand, so no real parse or phone is needed.
 */
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { expect, test } from 'vitest'
import {
  decideParserChannel,
  isWasmMemoryExhaustion,
  supportsMemory64,
  wasm32CoreSha256,
} from './parser_policy.ts'

const MIB = 1024 ** 2
const GIB = 1024 ** 3

function phone(totalGib: number, availableGib: number, lowMemory = false) {
  return { totalBytes: totalGib * GIB, availableBytes: availableGib * GIB, lowMemory }
}

// The limits are inclusive: 512 MiB already needs 64-bit memory, and 5 GiB available is just
// enough. Releasing the current model can only help when enough memory is installed, so 4 of 12
// GiB free is retryable, while a phone with 8 GiB or one that reports low memory is not.
test.each([
  ['just below 512 MiB', 512 * MIB - 1, false, null, 'wasm32', 'within-wasm32-safety-margin', undefined],
  [
    '512 MiB without 64-bit memory',
    512 * MIB,
    false,
    phone(16, 12),
    'blocked',
    'memory64-unavailable',
    undefined,
  ],
  ['outside the app', 512 * MIB, true, { ok: false }, 'blocked', 'device-memory-unknown', undefined],
  ['enough memory', 512 * MIB, true, phone(12, 5), 'wasm64', 'memory64-large-model', undefined],
  [
    'facts as JSON text',
    600 * MIB,
    true,
    JSON.stringify(phone(12, 5)),
    'wasm64',
    'memory64-large-model',
    undefined,
  ],
  ['memory in use', 600 * MIB, true, phone(12, 4), 'blocked', 'device-memory-insufficient', true],
  ['a small phone', 600 * MIB, true, phone(8, 6), 'blocked', 'device-memory-insufficient', false],
  [
    'the system is short of memory',
    600 * MIB,
    true,
    phone(16, 8, true),
    'blocked',
    'device-memory-insufficient',
    false,
  ],
])('%s', (_case, fileBytes, memory64Supported, deviceMemoryInfo, channel, reason, retryable) => {
  const decision = decideParserChannel({ fileBytes, memory64Supported, deviceMemoryInfo })
  expect(decision).toMatchObject({ channel, reason, allowed: channel !== 'blocked' })
  // Only a refusal for insufficient memory sets this field; for the other reasons it stays
  // undefined.
  expect(decision.retryableAfterModelRelease).toBe(retryable)
})

test('the probe module is one that engines accept or refuse, not one that they choke on', () => {
  expect(typeof supportsMemory64()).toBe('boolean')
  // This module differs from the probe in one byte and must validate. Since validate returns false
  // for malformed bytes too, a badly built probe would otherwise look like an engine without
  // 64-bit memory.
  expect(WebAssembly.validate(new Uint8Array([0, 0x61, 0x73, 0x6d, 1, 0, 0, 0, 5, 3, 1, 0, 0]))).toBe(true)
})

test('the shipped core is the one whose failures are known', () => {
  // Resolves the package's script and expects the wasm file beside it under the same base name.
  const core = createRequire(import.meta.url)
    .resolve('rhino3dm/rhino3dm.js')
    .replace(/\.js$/, '.wasm')
  // When this fails, the digest and the function numbers in the policy have to be renewed
  // together.
  expect(createHash('sha256').update(readFileSync(core)).digest('hex')).toBe(wasm32CoreSha256)
})

/**
 * Lists the frames innermost first, as a real stack does, because the policy compares the numbers
 * by depth. The changes are spread last so that a case can replace a field.
 */
function abort(functions: number[], changes: object = {}) {
  const frames = functions.map((number) => `    at wasm://wasm/01ab:wasm-function[${number}]:0x1f`)
  return {
    name: 'RuntimeError',
    message: 'Aborted(). Build with -sASSERTIONS for more info.',
    stack: ['RuntimeError: Aborted()', '    at __abort_js (blob:x:1:2)', ...frames].join('\n'),
    rhinoWasmCoreSha256: wasm32CoreSha256,
    ...changes,
  }
}

// Only the first three frames are compared, so the trailing 812 is ignored, while 70 in third
// place fails. A missing digest falls back to the known core; the digest "00" has no entry and
// gives false.
test.each([
  ['the core ran out of memory', abort([5909, 682, 69, 812]), true],
  ['no digest service', abort([5909, 682, 69, 812], { rhinoWasmCoreSha256: undefined }), true],
  ['another failure of the core', abort([5909, 682, 70]), false],
  ['a core that is not known', abort([5909, 682, 69], { rhinoWasmCoreSha256: '00' }), false],
  ['a failure of our own', new Error('Aborted(). Build with -sASSERTIONS for more info.'), false],
  [
    'no room for the input',
    { name: 'RhinoWasmMemoryAllocationError', code: 'R3DM_INPUT_ALLOCATION_FAILED' },
    true,
  ],
  ['nothing', undefined, false],
])('memory exhaustion: %s', (_case, error, expected) => {
  expect(isWasmMemoryExhaustion(error)).toBe(expected)
})
