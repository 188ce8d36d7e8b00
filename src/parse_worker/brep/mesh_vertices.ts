import type { FaceSurface } from './face_surface.ts'
import type { BorderPoint } from './trim_sampling.ts'

/** Vertices this near in the parameter plane are one: 12 digits count. */
const WELD_STEPS = 1e12

/** Vertices of a face's mesh, found by their place in the parameter plane. */
export class MeshVertices {
  count = 0
  uvs: Float64Array
  positions: Float64Array
  /** A hash table of vertex numbers, counted from 1; 0 is a free slot. At least half are free. */
  private slots: Int32Array
  private evaluated = 0

  constructor(
    private readonly surface: FaceSurface,
    border: BorderPoint[],
    readonly limit: number,
  ) {
    const slots = 4 << Math.ceil(Math.log2(border.length))
    this.slots = new Int32Array(slots)
    this.uvs = new Float64Array(slots)
    this.positions = new Float64Array(slots * 1.5)
    for (const { uv, point } of border) {
      const vertex = this.add(this.slotOf(uv[0]!, uv[1]!), uv[0]!, uv[1]!)
      this.positions.set(point, vertex * 3)
    }
    this.evaluated = this.count
  }

  /** The vertex at these parameters. A new one has no position before `evaluate` has run. */
  insert(u: number, v: number): number {
    const slot = this.slotOf(u, v)
    const known = this.slots[slot]!
    if (known > 0) return known - 1
    if (this.count >= this.limit) throw new Error('Surface mesh vertex limit')
    return this.add(slot, u, v)
  }

  evaluate(): void {
    const { surface, uvs, positions } = this
    for (; this.evaluated < this.count; this.evaluated++) {
      const vertex = this.evaluated
      surface.evaluate(uvs[vertex * 2]!, uvs[vertex * 2 + 1]!, positions, vertex * 3)
    }
  }

  private add(slot: number, u: number, v: number): number {
    const vertex = this.count++
    this.uvs[vertex * 2] = u
    this.uvs[vertex * 2 + 1] = v
    this.slots[slot] = this.count
    if (this.count * 2 >= this.slots.length) this.grow()
    return vertex
  }

  private slotOf(u: number, v: number): number {
    const { slots, uvs } = this
    const uKey = Math.round(u * WELD_STEPS)
    const vKey = Math.round(v * WELD_STEPS)
    const hash = Math.imul(Math.imul(uKey | 0, 0x9e3779b1) ^ (vKey | 0), 0x85ebca6b)
    let slot = (hash ^ (hash >>> 15)) & (slots.length - 1)
    for (let vertex = slots[slot]!; vertex > 0; vertex = slots[slot]!) {
      const at = vertex * 2 - 2
      if (Math.round(uvs[at]! * WELD_STEPS) === uKey && Math.round(uvs[at + 1]! * WELD_STEPS) === vKey) break
      slot = (slot + 1) & (slots.length - 1)
    }
    return slot
  }

  private grow(): void {
    const { uvs, positions } = this
    this.uvs = new Float64Array(uvs.length * 2)
    this.uvs.set(uvs)
    this.positions = new Float64Array(positions.length * 2)
    this.positions.set(positions)
    this.slots = new Int32Array(this.slots.length * 2)
    for (let vertex = 0; vertex < this.count; vertex++)
      this.slots[this.slotOf(uvs[vertex * 2]!, uvs[vertex * 2 + 1]!)] = vertex + 1
  }
}
