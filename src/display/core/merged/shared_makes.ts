import type { Matrix4 } from 'three'
import { hasElements } from '../../../base/model/shared_matrix.ts'
import { entryOf } from '../entry_of.ts'

interface Placed {
  readonly matrixWorld: Matrix4
}

interface Shared<Made> {
  /** Of each part, one after the other. */
  readonly contents: readonly object[]
  readonly places: readonly Matrix4['elements'][]
  readonly made: Made
  users: number
}

/** One use of what was made. */
interface Use<Made> {
  readonly made: Made
  /** Answers whether it was the last one. */
  release(): boolean
}

/**
 * Copies stand where their originals do until somebody moves them, and the four views show the same parts in several modes: what was
 * made of the same parts in the same places serves all of them, and is there once. `contentOf`: what a part adds; equal ones are the
 * same object.
 */
export function createSharedMakes<Part extends Placed, Made>(
  contentOf: (part: Part) => object,
): (parts: readonly Part[], make: () => Made) => Use<Made> {
  const madeByFirstPart = new WeakMap<object, Shared<Made>[]>()

  const isOf = ({ contents, places }: Shared<Made>, parts: readonly Part[]) =>
    contents.length === parts.length &&
    parts.every((part, at) => contentOf(part) === contents[at] && hasElements(part.matrixWorld, places[at]!))

  return (parts, make) => {
    const known = entryOf(madeByFirstPart, contentOf(parts[0]!), () => [])
    let shared = known.find((other) => isOf(other, parts))
    if (!shared) {
      const places = parts.map(({ matrixWorld }) => matrixWorld.elements)
      shared = { contents: parts.map(contentOf), places, made: make(), users: 0 }
      known.push(shared)
    }
    const used = shared
    used.users++
    return {
      made: used.made,
      release() {
        used.users--
        if (used.users === 0) known.splice(known.indexOf(used), 1)
        return used.users === 0
      },
    }
  }
}
