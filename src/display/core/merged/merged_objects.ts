import {
  type BufferAttribute,
  BufferGeometry,
  type Line,
  LineSegments,
  type Material,
  Mesh,
  Points,
  type Vector3,
} from 'three'
import { type GeometryVersion, isCurrentVersion, versionOf } from '../../../base/geometry/geometry_version.ts'
import { drawnRange } from '../../../base/model/drawn_geometry.ts'
import { drawBackBeforeFront, drawBothSidesAtOnce } from './both_sides.ts'
import { keepDepthOrder, type MergedPart } from './depth_order.ts'
import { createIndexList, dropAfterUpload } from './index_list.ts'
import { createPartWriter, mergeGeometries } from './merge_geometry.ts'
import type { MergeKind, MergePart, MergeTraits } from './merged_set.ts'
import { createSharedMakes } from './shared_makes.ts'

/** What the library draws from one geometry. */
export type Drawable = Mesh | Line | Points

/**
 * Objects with more vertices are drawn by themselves: one call for them costs little against their size, and 16 bits are
 * enough for the indices of what is merged.
 */
const largestVertexCount = 65_000
/** An object that draws less than one in so many of its vertices is drawn by itself as well. */
const smallestShare = 8

/** How the vertices of an object are put together, by the library's name of its type. */
const primitives: Readonly<Record<string, 'triangles' | 'lines' | 'points'>> = {
  Mesh: 'triangles',
  Line: 'lines',
  LineSegments: 'lines',
  LineLoop: 'lines',
  Points: 'points',
}

interface ObjectContent extends GeometryVersion {
  /** The library's name for the type of the object. */
  readonly type: string
  /** Names and types of the vertex data; empty when it cannot be merged. */
  readonly layout: string
  /** Of the last object that has it: the parts of placed blocks share theirs. */
  traits?: ObjectTraits
}

/** What objects must have in common to be merged. */
interface MergeStyle {
  readonly key: string
  readonly type: string
  readonly layout: string
  readonly material: Material
  readonly materialVersion: number
  readonly renderOrder: number
  readonly castShadow: boolean
  readonly receiveShadow: boolean
}

interface ObjectTraits extends MergeTraits {
  readonly content: ObjectContent
  readonly style: MergeStyle
}

/** The objects of the model in the form that they have in the scene: surfaces, thin lines and points. */
export const mergedObjects: MergeKind<Drawable, ObjectTraits> = {
  capacity: largestVertexCount,

  traitsOf(source, former) {
    const { geometry } = source
    const hasFormer = former && isCurrentVersion(former.content, geometry)
    if (hasFormer && hasStyle(source, former.style) && source.children.length === 0) return former
    const content = hasFormer ? former.content : contentOf(source)
    const style = mergeStyleOf(source, content)
    if (!style) return null
    if (content.traits?.style !== style)
      content.traits = { key: style.key, content, size: geometry.attributes['position']!.count, style }
    return content.traits
  },

  merge(parts) {
    const { type, material, renderOrder, castShadow, receiveShadow } = parts[0]!.source
    const { geometry, list, origin, indexStarts } = geometryOf(parts)
    const primitive = primitives[type]
    const drawable =
      primitive === 'triangles'
        ? new Mesh(geometry, material)
        : primitive === 'points'
          ? new Points(geometry, material)
          : new LineSegments(geometry, material)
    Object.assign(drawable, { renderOrder, castShadow, receiveShadow })
    if ((material as Material).transparent && parts.length > 1) {
      list.giveOwn(geometry)
      const showPart = keepDepthOrder(drawable, geometry, describeParts(parts, indexStarts, origin))
      drawBothSidesAtOnce(drawable)
      return { drawable, origin, showPart }
    }
    list.share(geometry)
    // Alone or not, it must look the same: which others it is merged with depends on what was done before.
    if ((material as Material).transparent) drawBothSidesAtOnce(drawable)
    // The library sends changed stretches of the list together with a single index between them.
    if (primitive === 'points') return { drawable, origin }
    return { drawable, origin, showPart: list.createPartSwitch(geometry) }
  },

  changeMaterial(drawable, { style: { material, renderOrder, castShadow, receiveShadow } }) {
    // Those have to be sorted.
    const { material: former } = drawable as Drawable
    if (material.transparent || Array.isArray(former) || former.transparent) return false
    Object.assign(drawable, { material, renderOrder, castShadow, receiveShadow })
    return true
  },
}

/** Each by itself, for see-through objects as long as they are few. */
export const singleObjects: typeof mergedObjects = {
  ...mergedObjects,
  capacity: 0,
  merge(parts) {
    const merged = mergedObjects.merge(parts)
    const { drawable } = merged
    if (drawable instanceof Mesh && drawable.material.transparent) drawBackBeforeFront(drawable)
    return merged
  },
}

type Parts = readonly MergePart<Drawable, ObjectTraits>[]

const shareBuffers = createSharedMakes<Parts[number], ReturnType<typeof mergeBuffers>>(
  ({ traits }) => traits.content,
)

/** A geometry that draws all parts, without an index. */
function geometryOf(parts: Parts) {
  const { made, release } = shareBuffers(parts, () => mergeBuffers(parts))
  const geometry = new BufferGeometry()
  geometry.attributes = { ...made.attributes }
  geometry.boundingSphere = made.boundingSphere
  geometry.addEventListener('dispose', function leave() {
    geometry.removeEventListener('dispose', leave)
    made.list.leave(geometry)
    // The graphics card keeps those of the others.
    if (!release()) geometry.attributes = {}
  })
  return { ...made, geometry }
}

function mergeBuffers(parts: Parts) {
  const { geometry, origin, indexStarts, firstVertices } = mergeGeometries(parts.map(({ source }) => source))
  const { attributes, boundingSphere, index } = geometry
  for (const attribute of Object.values(attributes)) dropAfterUpload(attribute as BufferAttribute)
  const placed = parts.map(({ traits: { content }, matrixWorld }) => ({ content, matrixWorld }))
  const list = createIndexList(index!, indexStarts, createPartWriter(placed, firstVertices, origin))
  return { attributes, boundingSphere, list, origin, indexStarts }
}

/** Most objects have it in common with the last one of their material. */
const lastStyles = new WeakMap<Material, MergeStyle>()

/** Objects with the same style can be drawn as one. Null for what has to be drawn by itself. */
function mergeStyleOf(object: Drawable, { layout }: ObjectContent): MergeStyle | null {
  const { type, children, frustumCulled, layers, material } = object
  const primitive = primitives[type]
  if (!layout || !primitive || children.length > 0) return null
  if (Array.isArray(material) || isRefracting(material)) return null
  // Something that is prepared for each of its draws, or that only some cameras see.
  if (Object.hasOwn(object, 'onBeforeRender') || !frustumCulled || layers.mask !== 1) return null
  const last = lastStyles.get(material)
  if (last?.type === type && last.layout === layout && hasStyle(object, last)) return last
  const { renderOrder, castShadow, receiveShadow } = object
  const { id, version: materialVersion } = material
  const key = `${primitive} ${id} ${materialVersion} ${layout} ${renderOrder} ${castShadow} ${receiveShadow}`
  const style = { key, type, layout, material, materialVersion, renderOrder, castShadow, receiveShadow }
  lastStyles.set(material, style)
  return style
}

const hasStyle = (source: Drawable, style: MergeStyle) =>
  source.material === style.material &&
  style.material.version === style.materialVersion &&
  source.renderOrder === style.renderOrder &&
  source.castShadow === style.castShadow &&
  source.receiveShadow === style.receiveShadow

/** Such surfaces show a picture of what is behind them, which the library draws for each. */
function isRefracting(material: Material): boolean {
  return Boolean((material as { transmission?: number }).transmission)
}

function describeParts(parts: Parts, indexStarts: Uint32Array, origin: Vector3): MergedPart[] {
  return parts.map(({ source: { geometry, matrixWorld } }, number) => {
    if (!geometry.boundingSphere) geometry.computeBoundingSphere()
    const center = geometry.boundingSphere!.center.clone().applyMatrix4(matrixWorld).sub(origin)
    const start = indexStarts[number]!
    return { start, count: indexStarts[number + 1]! - start, center }
  })
}

/**
 * The faces of a surface that was taken apart draw its buffers in turn. Merging copies all vertices of an object, so each
 * face would bring the whole surface along.
 */
function drawsSmallShare(geometry: BufferGeometry): boolean {
  const { start, end } = drawnRange(geometry)
  return (end - start) * smallestShare < geometry.attributes['position']!.count
}

/** Objects change their materials far more often than their geometries. */
const knownContents = new WeakMap<BufferGeometry, ObjectContent>()

function contentOf({ type, geometry }: Drawable): ObjectContent {
  let content = knownContents.get(geometry)
  if (content?.type !== type || !isCurrentVersion(content, geometry)) {
    content = Object.assign(versionOf(geometry), { type, layout: layoutOf(geometry) })
    knownContents.set(geometry, content)
  }
  return content
}

function layoutOf(geometry: BufferGeometry): string {
  const { attributes, morphAttributes } = geometry
  const position = attributes['position']
  if (!position || position.count === 0 || position.count > largestVertexCount) return ''
  if (Object.keys(morphAttributes).length > 0 || drawsSmallShare(geometry)) return ''
  let layout = ''
  for (const name of Object.keys(attributes).sort()) {
    const attribute = attributes[name] as BufferAttribute
    const { itemSize, array, normalized, count } = attribute
    const movesWithObject = name === 'position' || name === 'normal'
    if ('data' in attribute || count !== position.count) return ''
    if (movesWithObject && (itemSize !== 3 || !(array instanceof Float32Array))) return ''
    layout += `${name}:${itemSize}${array.constructor.name}${normalized ? ' normalized' : ''},`
  }
  return layout
}
