import { Box3, BufferGeometry, Group, Matrix4, type Mesh, type Object3D, Sphere, Vector3 } from 'three'
import { cloneTree } from '../../base/model/clone_tree.ts'
import { vertexAt } from '../../base/model/drawn_geometry.ts'
import {
  dataOf,
  forgetDisplayState,
  type GeometryData,
  geometryDataOf,
  type SceneObjectData,
} from '../../base/model/object_data.ts'
import { copyLocalTransform, matricesDiffer } from './transform_snapshot.ts'

// An exploded object is hidden, and a group of parts stands beside it. The parts draw the object's own vertex buffers, each
// another range of them: nothing is copied, and taking the group away puts the object back as it was.

/** What a part draws: entries of the index, or vertices without one. */
export interface PartRange {
  readonly start: number
  readonly count: number
}

/** A kind of object that can be taken apart. */
export interface ExplodableKind<Range extends PartRange> {
  readonly name: 'Brep' | 'Curve'
  /** The ranges of at least two parts; null when the object does not say reliably where its parts begin and end. */
  rangesOf(object: Object3D): readonly Range[] | null
  /** A part keeps its number when the object is turned round. */
  numberOf(range: Range): number
  nameOf(range: Range): string
  /** What tells a part from the object that it was taken from. */
  dataOf(range: Range): SceneObjectData
  /** The same for what the part draws. */
  geometryDataOf?(range: Range): GeometryData
  /** The mark by which others know a geometry that draws a part only. */
  readonly geometryMark: 'tavikSharedBrepFaceGeometry' | 'tavikSharedCurveSegmentGeometry'
}

export interface Explosion {
  readonly source: Object3D
  readonly sourceVisible: boolean
  readonly group: Group
  readonly parts: readonly Object3D[]
}

interface OwnExplosion extends Explosion {
  readonly parts: readonly Mesh[]
  /** Of the parts, in their order. */
  readonly numbers: readonly number[]
  /** What the parts draw, for each geometry that the source has had since. */
  readonly drawn: Map<BufferGeometry, readonly BufferGeometry[]>
}

export interface Explosions {
  /** The object that a part was taken from; null for what is no part. */
  wholeOf(part: Object3D): Object3D | null
  /** True for a whole object that says reliably where its parts begin and end. */
  canExplode(object: Object3D): boolean
  /** Of an object that can be exploded. */
  partCountOf(object: Object3D): number
  /** Takes an object apart that can be exploded, and gives its parts. */
  explode(source: Object3D): readonly Object3D[]
  /** The explosion that took the object apart, also for the group of its parts. */
  explosionOf(object: Object3D): Explosion | null
  /** The explosion of which these are all the parts, each in its place and with the records that it came with. */
  untouchedExplosionOf(parts: readonly Object3D[]): Explosion | null
  restore(explosion: Explosion): void
  /** Something that is still there is apart. */
  isChanged(isThere: (object: Object3D) => boolean): boolean
  /** Puts every exploded object back. */
  restoreAll(): void
  /** For an object that got another geometry while it is apart: its parts draw that one. */
  redrawParts(source: Object3D): void
}

/** A part has moved when an element of its matrix differs by more than this. */
const placeTolerance = 1e-8

/** `releasePart` takes back what the display made for a part. */
export function createExplosions<Range extends PartRange>(
  kind: ExplodableKind<Range>,
  releasePart: (part: Object3D) => void,
): Explosions {
  const explodedKey = `tavikSession${kind.name}Exploded` as const
  const idKey = `tavik${kind.name}ExplosionId` as const
  /** Each under its source and under its group. */
  const explosions = new Map<Object3D, OwnExplosion>()
  let nextNumber = 1

  function canExplode(object: Object3D): boolean {
    if (dataOf(object)[explodedKey] || kind.rangesOf(object) === null) return false
    return !geometryDataOf((object as Mesh).geometry)[kind.geometryMark]
  }

  function explode(source: Object3D): readonly Object3D[] {
    const id = `${kind.name.toLowerCase()}-explosion-${nextNumber++}`
    const marks = { tavikSessionOnly: true, [idKey]: id } as const
    const ranges = kind.rangesOf(source)!
    const parts = ranges.map((range) => {
      const part = buildPart(kind, source as Mesh, range)
      Object.assign(dataOf(part), marks)
      return part
    })
    const group = new Group()
    group.name = `${source.name || kind.name} · 会话炸开`
    Object.assign(dataOf(group), { objectType: `${kind.name}Explosion`, ...marks })
    group.add(...parts)
    placeAfter(source, group)
    copyLocalTransform(source, group)

    const drawn = new Map([[(source as Mesh).geometry, parts.map(({ geometry }) => geometry)]])
    const numbers = ranges.map(kind.numberOf)
    const explosion = { source, sourceVisible: source.visible, group, parts, numbers, drawn }
    explosions.set(source, explosion).set(group, explosion)
    source.visible = false
    dataOf(source)[explodedKey] = true
    return parts
  }

  function untouchedExplosionOf(parts: readonly Object3D[]): Explosion | null {
    const group = parts[0]?.parent
    const explosion = group && explosions.get(group)
    const given = new Set(parts)
    const isWhole = explosion?.parts.length === given.size && explosion.parts.every((part) => given.has(part))
    const records = explosion && dataOf(explosion.source).attributes
    const isUntouched = (part: Object3D) => isInPlace(part) && dataOf(part).attributes === records
    return isWhole && explosion.parts.every(isUntouched) ? explosion : null
  }

  function redrawParts(source: Object3D) {
    const explosion = explosions.get(source)
    if (!explosion) return
    const { parts, numbers, drawn } = explosion
    const { geometry } = source as Mesh
    // The undo history knows the parts' geometries: each comes back with the source's own.
    if (!drawn.has(geometry)) {
      const ranges = new Map(kind.rangesOf(source)!.map((range) => [kind.numberOf(range), range]))
      drawn.set(
        geometry,
        numbers.map((number) => markedGeometry(kind, geometry, ranges.get(number)!)),
      )
    }
    const geometries = drawn.get(geometry)!
    parts.forEach((part, index) => {
      part.geometry = geometries[index]!
    })
  }

  function restore({ source, sourceVisible, group, parts }: Explosion) {
    const { drawn } = explosions.get(source)!
    explosions.delete(source)
    explosions.delete(group)
    group.removeFromParent()
    parts.forEach(releasePart)
    for (const geometry of [...drawn.values()].flat()) disposePartGeometry(geometry)
    source.visible = sourceVisible
    delete dataOf(source)[explodedKey]
  }

  function restoreAll() {
    for (const explosion of new Set(explosions.values())) restore(explosion)
    nextNumber = 1
  }

  return {
    canExplode,
    partCountOf: (object) => kind.rangesOf(object)!.length,
    explode,
    redrawParts,
    // Asked about thousands of objects, of which mostly none is apart.
    explosionOf: (object) => (explosions.size > 0 && explosions.get(object)) || null,
    wholeOf: (part) => (explosions.size > 0 && explosions.get(part.parent!)?.source) || null,
    untouchedExplosionOf,
    restore,
    isChanged: (isThere) => [...explosions.values()].some(({ source }) => isThere(source)),
    restoreAll,
  }
}

function buildPart<Range extends PartRange>(kind: ExplodableKind<Range>, source: Mesh, range: Range): Mesh {
  const part = cloneTree(source, { excludeChild: () => true })
  part.name = `${source.name || kind.name} · ${kind.nameOf(range)}`
  part.geometry = markedGeometry(kind, source.geometry, range)
  // What it was loaded with: what it wears belongs to the display mode of the moment.
  part.material = dataOf(source).tavikOriginalMaterial ?? source.material
  forgetDisplayState(dataOf(part))
  Object.assign(dataOf(part), kind.dataOf(range))
  copyLocalTransform(unmoved, part)
  return part
}

function markedGeometry<Range extends PartRange>(
  kind: ExplodableKind<Range>,
  source: BufferGeometry,
  range: Range,
): BufferGeometry {
  const geometry = partGeometry(source, range)
  Object.assign(geometryDataOf(geometry), kind.geometryDataOf?.(range), { [kind.geometryMark]: true })
  return geometry
}

const unmoved = new Group()

/** A geometry over the same buffers that draws a range of them. */
export function partGeometry(source: BufferGeometry, { start, count }: PartRange): BufferGeometry {
  const geometry = new BufferGeometry()
  geometry.setIndex(source.index)
  for (const [name, attribute] of Object.entries(source.attributes)) geometry.setAttribute(name, attribute)
  geometry.setDrawRange(start, count)
  Object.assign(geometryDataOf(geometry), geometryDataOf(source))

  // The library would measure all vertices of the shared buffer.
  const box = new Box3()
  const point = new Vector3()
  const position = source.getAttribute('position')
  for (let at = start; at < start + count; at++) {
    box.expandByPoint(point.fromBufferAttribute(position, vertexAt(source, at)))
  }
  geometry.boundingBox = box
  geometry.boundingSphere = box.getBoundingSphere(new Sphere())
  return geometry
}

/** The buffers stay with the source: disposed along with the geometry, they would be sent to the graphics card again. */
function disposePartGeometry(geometry: BufferGeometry) {
  geometry.setIndex(null)
  for (const name of Object.keys(geometry.attributes)) geometry.deleteAttribute(name)
  geometry.dispose()
}

function placeAfter(source: Object3D, added: Object3D) {
  const { parent } = source
  if (!parent) return
  parent.add(added)
  parent.children.splice(parent.children.indexOf(source) + 1, 0, parent.children.pop()!)
}

function isInPlace(part: Object3D): boolean {
  if (part.matrixAutoUpdate) part.updateMatrix()
  return !matricesDiffer(part.matrix, new Matrix4(), placeTolerance)
}
