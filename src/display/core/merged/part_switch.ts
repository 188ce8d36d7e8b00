import type { BufferAttribute, TypedArray } from 'three'

/**
 * Leaves parts of a merged object out and draws them again, by writing into its index list: merging the others anew would take a
 * hundred times longer. The parts stand in the list one after the other; `starts` says where each begins and the last one ends, and
 * `write` fills one in. The list may have gone to the graphics card and be empty here: then only what changes is sent after it.
 */
export function createPartSwitch(
  index: BufferAttribute,
  starts: Uint32Array,
  write: (part: number, target: TypedArray, start: number) => void,
): (part: number, isShown: boolean) => void {
  const Indices = index.array.constructor as new (length: number) => TypedArray
  let isSent = false

  return (part, isShown) => {
    if (index.array.length === 0) {
      isSent = true
      index.array = new Indices(index.count)
    }
    const [start, end] = [starts[part]!, starts[part + 1]!]
    const own = index.array.subarray(start, end)
    // All corners in one point: nothing is drawn.
    if (isShown) write(part, own, start)
    else own.fill(0)
    if (isSent) index.addUpdateRange(start, end - start)
    index.needsUpdate = true
  }
}
