/**
 * Numbers points so that those which round to the same place on a grid share a number. Meshes store a corner once per
 * face; only after welding do faces have sides in common.
 */
export interface VertexWeld {
  /** Coordinates of the first point met with each number, three per point. */
  readonly points: number[]
  numberOf(x: number, y: number, z: number): number
}

/** The grid on which only corners that were written down as one point fall together, for a mesh of this diagonal. */
export const fineWeldStep = (diagonal: number) => Math.min(1e-3, Math.max(1e-9, diagonal * 1e-7))

/** `step`: the grid's width. `expectedPoints` is a hint; more points only take longer to find. */
export function createVertexWeld(step: number, expectedPoints = 64): VertexWeld {
  const points: number[] = []
  const cells: number[] = []
  // A table of chains: text keys would take most of the time that building edges takes.
  const buckets = new Int32Array(2 ** Math.ceil(Math.log2(Math.max(8, expectedPoints)))).fill(-1)
  const next: number[] = []

  function numberOf(x: number, y: number, z: number): number {
    const cellX = Math.round(x / step)
    const cellY = Math.round(y / step)
    const cellZ = Math.round(z / step)
    const hash = Math.imul(cellX, 73856093) ^ Math.imul(cellY, 19349663) ^ Math.imul(cellZ, 83492791)
    const bucket = (hash ^ (hash >>> 15)) & (buckets.length - 1)
    for (let number = buckets[bucket]!; number >= 0; number = next[number]!) {
      const cell = number * 3
      if (cells[cell] === cellX && cells[cell + 1] === cellY && cells[cell + 2] === cellZ) return number
    }
    const number = next.length
    next.push(buckets[bucket]!)
    buckets[bucket] = number
    cells.push(cellX, cellY, cellZ)
    points.push(x, y, z)
    return number
  }

  return { points, numberOf }
}
