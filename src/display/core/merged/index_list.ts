import { BufferAttribute, type BufferGeometry, type TypedArray } from 'three'

/**
 * The index list of merged parts. They stand in it one after the other; `starts` says where each begins and the last one ends, and
 * `write` fills one in. Geometries that draw all of them share the list.
 *
 * A geometry can leave parts out and draw them again, by a list of its own: merging the others anew would take a hundred times
 * longer. The list may have gone to the graphics card and be empty here: then only what changes is sent after it.
 */
export interface IndexList {
  share(geometry: BufferGeometry): void
  /** For a geometry that changes the order of the parts. */
  giveOwn(geometry: BufferGeometry): void
  createPartSwitch(geometry: BufferGeometry): (part: number, isShown: boolean) => void
  /** The geometry is about to go: the list stays for the others. */
  leave(geometry: BufferGeometry): void
}

export function createIndexList(
  first: BufferAttribute,
  starts: Uint32Array,
  write: (part: number, target: TypedArray, start: number) => void,
): IndexList {
  const Indices = first.array.constructor as new (length: number) => TypedArray
  let whole: BufferAttribute | null = first
  let users = 0

  function takeWhole(): BufferAttribute {
    const taken = whole ?? writeWhole()
    whole = null
    users = 0
    return taken
  }

  function writeWhole(): BufferAttribute {
    const indices = new Indices(starts.at(-1)!)
    for (let part = 0; part + 1 < starts.length; part++)
      write(part, indices.subarray(starts[part], starts[part + 1]), starts[part]!)
    return new BufferAttribute(indices, 1)
  }

  function ownIndexOf(geometry: BufferGeometry): BufferAttribute {
    if (geometry.index !== whole) return geometry.index!
    if (users === 1) return takeWhole()
    users--
    const own = writeWhole()
    dropAfterUpload(own)
    geometry.setIndex(own)
    return own
  }

  return {
    share(geometry) {
      if (!whole) {
        whole = writeWhole()
        users = 0
      }
      if (users === 0) dropAfterUpload(whole)
      users++
      geometry.setIndex(whole)
    },
    giveOwn(geometry) {
      geometry.setIndex(users === 0 ? takeWhole() : writeWhole())
    },
    createPartSwitch(geometry) {
      let leftOut = 0
      return (part, isShown) => {
        const index = ownIndexOf(geometry)
        const isSent = index.array.length === 0 || index.updateRanges.length > 0
        if (index.array.length === 0) index.array = new Indices(index.count)
        const [start, end] = [starts[part]!, starts[part + 1]!]
        const own = index.array.subarray(start, end)
        // All corners in one point: nothing is drawn.
        if (isShown) write(part, own, start)
        else own.fill(0)
        if (isSent) index.addUpdateRange(start, end - start)
        index.needsUpdate = true
        leftOut += isShown ? -1 : 1
        if (leftOut > 0 || whole) return
        whole = index
        users = 1
      }
    },
    leave(geometry) {
      if (!whole || geometry.index !== whole) return
      users--
      if (users === 0) whole = null
      else geometry.index = null
    },
  }
}

/** The graphics card has its copy, and the model keeps the originals. */
export function dropAfterUpload(attribute: BufferAttribute) {
  attribute.onUpload(() => {
    attribute.array = attribute.array.slice(0, 0)
  })
}
