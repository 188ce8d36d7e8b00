/*
 * Lays changed facts beside one fixed file and sorts each pair into same, version or other, with
 * the stricter check asked first.
 */
import { expect, test } from 'vitest'
import { isProbablyVersionOf, isSameFile } from './file_facts.ts'

const joints = { name: 'joints.3dm', size: 1200, lastModified: 5000 }

// Of the two "panels.3dm" rows, one has equal sizes but known times 5000 and 9000, the other lacks
// a time but differs in size.
test.each([
  ['copied again', { lastModified: 9000 }, 'same'],
  ['out of a chat', { name: 'joints(1).3dm', lastModified: 0 }, 'same'],
  ['downloaded twice', { name: 'joints (1) (2).3dm' }, 'same'],
  ['from a Chinese phone', { name: 'joints（3）.3dm' }, 'same'],
  ['changed', { size: 1300, lastModified: 9000 }, 'version'],
  ['changed and copied', { name: 'joints(1).3dm', size: 1300, lastModified: 0 }, 'version'],
  ['renamed', { name: '3号楼节点.3dm' }, 'version'],
  ['renamed, and comes from the host app', { name: '0815.3dm', lastModified: 0 }, 'version'],
  ['another one of the same size', { name: 'panels.3dm', lastModified: 9000 }, 'other'],
  ['another one without a time', { name: 'panels.3dm', size: 1300, lastModified: 0 }, 'other'],
  ['numbered by its author', { name: 'joints-1.3dm', lastModified: 9000 }, 'other'],
])('a file that was %s is known again', (_, change, relation) => {
  const file = { ...joints, ...change }
  // The order matters: equal names satisfy the second check as well, so asking it first would turn
  // every "same" into "version".
  const found = isSameFile(joints, file) ? 'same' : isProbablyVersionOf(joints, file) ? 'version' : 'other'
  expect(found).toBe(relation)
})
