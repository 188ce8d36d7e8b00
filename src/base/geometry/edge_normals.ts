import type { BufferGeometry } from 'three'
import type { BrepTrimEdgeGroup } from '../model/decoded_objects.ts'
import { vertexAt } from '../model/drawn_geometry.ts'
import { createVertexWeld } from './vertex_weld.ts'

/*
 * An edge line is drawn upon the faces that meet in it, and so must know how they lie: their two normals, and whether they form a
 * ridge or a valley.
 */

/** The normals of a flat face agree that far. */
const flatCosine = 0.99999

/** Each face brings its own outline: where two flat ones meet, both of their lines are told both normals. */
export function normalsOfTrims(lines: Values, faces: readonly (Flat | null)[], weldStep: number): number[] {
  const weld = createVertexWeld(weldStep, lines.length / 3)
  const facesByEnds = new Map<number, (Flat | null)[]>()
  const keys = faces.map((face, line) => {
    const numberAt = (at: number) => weld.numberOf(lines[at]!, lines[at + 1]!, lines[at + 2]!)
    const [from, to] = [numberAt(line * 6), numberAt(line * 6 + 3)]
    const key = Math.min(from, to) * lines.length + Math.max(from, to)
    const known = facesByEnds.get(key)
    if (known) known.push(face)
    else facesByEnds.set(key, [face])
    return key
  })
  return faces.flatMap((own, line) => {
    const other = facesByEnds.get(keys[line]!)!.find((face) => face !== own)
    if (!own || !other) return [...(own?.normal ?? [0, 0, 0]), 0, 0, 0]
    const normals = [...own.normal, ...other.normal]
    const points = [...lines.slice(line * 6, line * 6 + 6), ...other.middle]
    return isInOrder(normals, 0, 1, points, [0, 1, 2]) ? normals : [...other.normal, ...own.normal]
  })
}

/** A face that is not bent, of a surface that the reading of the file triangulated. */
export interface Flat {
  readonly normal: Values
  readonly middle: Values
}

type Values = readonly number[]

/**
 * Whether the normals of two faces that meet in a line are named in the right order: looking back along it, the second one is turned
 * against the clock from the first on a ridge, and with the clock in a valley. Takes the number of each normal, of the ends of the
 * line, and of a point of the second face beside it.
 */
export function isInOrder(
  normals: Values,
  one: number,
  other: number,
  points: Values,
  [from, to, beside]: readonly [number, number, number],
): boolean {
  const a = one * 3
  const b = other * 3
  let depth = 0
  let turn = 0
  for (let x = 0; x < 3; x++) {
    const y = (x + 1) % 3
    const z = (x + 2) % 3
    depth += normals[a + x]! * (points[beside * 3 + x]! - points[from * 3 + x]!)
    const across = normals[a + y]! * normals[b + z]! - normals[a + z]! * normals[b + y]!
    turn += across * (points[to * 3 + x]! - points[from * 3 + x]!)
  }
  return depth < 0 === turn > 0
}

/** Null for a face that is bent. */
export function flatFace(geometry: BufferGeometry, { start, count }: BrepTrimEdgeGroup): Flat | null {
  const { normal, position } = geometry.attributes
  if (!normal || !position) return null
  const read = (attribute: typeof normal, vertex: number) =>
    [0, 1, 2].map((axis) => attribute.getComponent(vertex, axis))
  const first = read(normal, vertexAt(geometry, start))
  const isSame = (vertex: number) =>
    first.reduce((sum, value, axis) => sum + value * normal.getComponent(vertex, axis), 0) > flatCosine
  const sum = [0, 0, 0]
  for (let at = start; at < start + count; at++) {
    const vertex = vertexAt(geometry, at)
    if (!isSame(vertex)) return null
    for (let axis = 0; axis < 3; axis++) sum[axis]! += position.getComponent(vertex, axis)
  }
  return { normal: first, middle: sum.map((value) => value / count) }
}
