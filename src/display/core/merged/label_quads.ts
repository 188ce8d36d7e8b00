/*
 * Packs labels into one geometry of four vertices and six indices each, so that a single draw can
 * show them all. What differs between labels, such as colour, opacity, page and sizing, is written
 * into the vertices, along with picture coordinates that are already transformed. Sprites put
 * their anchor in `position` and their extent in `corner`, to be spread out on the screen; meshes
 * put their finished corners in `position`. World matrices are read as they stand, so they must be
 * current before the call.
 */
import {
  BufferAttribute,
  BufferGeometry,
  type Mesh,
  type Sprite,
  type SpriteMaterial,
  type Texture,
  Vector2,
  Vector3,
} from 'three'
import { materialDataOf } from '../../../base/model/object_data.ts'
import { plateLettersOf } from '../../../base/view/shader_patches.ts'
import { sizing } from './label_material.ts'

/** A text that faces the viewer, or one that lies in a plane: both are squares with a picture. */
export type Label = Sprite | Mesh

export const verticesPerLabel = 4
export const indicesPerLabel = 6

/** How many numbers each vertex has of what `label_material.ts` draws it by. */
const vertexData = { position: 3, corner: 2, place: 2, tint: 4, look: 3 } as const

/**
 * Shared scratch values: `columnLength` overwrites `point`, so the scale is taken before the
 * vertex loop fills it.
 */
const point = new Vector3()
const scale = new Vector2()
const place = new Vector2()

/** The squares of many labels as they stand in the world, counted from `origin`, and their anchors. */
export function labelQuads(labels: readonly Label[], origin: Vector3, pages: readonly Texture[]) {
  const arrays = Object.fromEntries(
    Object.entries(vertexData).map(([name, itemSize]) => [
      name,
      new Float32Array(labels.length * verticesPerLabel * itemSize),
    ]),
  ) as Record<keyof typeof vertexData, Float32Array>
  // Sixteen bits per index: a call must stay below 65536 / 4 = 16384 labels.
  const indices = new Uint16Array(labels.length * indicesPerLabel)
  // Matched by source, so textures that show different cutouts of one image share a page. Each
  // label's source must be among `pages`.
  const pageOf = new Map(pages.map(({ source }, page) => [source, page]))
  const anchors = labels.map(({ matrixWorld }) =>
    new Vector3().setFromMatrixPosition(matrixWorld).sub(origin),
  )

  for (const [number, label] of labels.entries()) {
    const { geometry, matrixWorld } = label
    const material = label.material as SpriteMaterial
    const map = material.map!
    const letters = plateLettersOf(material)
    // The last number is 1 for white letters on a plate, 0 for other letters, and -1 for a picture
    // in its own colours.
    const look = [sizingOf(label), pageOf.get(map.source)!, letters ? Number(letters === 'white') : -1]
    const first = number * verticesPerLabel
    const anchor = anchors[number]!
    map.updateMatrix()
    if (isSprite(label)) scale.set(columnLength(label, 0), columnLength(label, 1))
    for (let vertex = first; vertex < first + verticesPerLabel; vertex++) {
      point.fromBufferAttribute(geometry.attributes['position']!, vertex - first)
      if (isSprite(label)) {
        // With x from -0.5 to 0.5, a centre of 0 and a scale of 2, the corners land at 0 and 2,
        // right of the anchor.
        arrays.corner[vertex * 2] = (point.x + 0.5 - label.center.x) * scale.x
        arrays.corner[vertex * 2 + 1] = (point.y + 0.5 - label.center.y) * scale.y
        anchor.toArray(arrays.position, vertex * 3)
      } else {
        point
          .applyMatrix4(matrixWorld)
          .sub(origin)
          .toArray(arrays.position, vertex * 3)
      }
      place.fromBufferAttribute(geometry.attributes['uv'] as BufferAttribute, vertex - first)
      place.applyMatrix3(map.matrix).toArray(arrays.place, vertex * 2)
      material.color.toArray(arrays.tint, vertex * 4)
      arrays.tint[vertex * 4 + 3] = material.opacity
      arrays.look.set(look, vertex * 3)
    }
    for (let at = 0; at < indicesPerLabel; at++)
      indices[number * indicesPerLabel + at] = first + geometry.index!.getX(at)
  }

  const quads = new BufferGeometry().setIndex(new BufferAttribute(indices, 1))
  for (const [name, array] of Object.entries(arrays))
    quads.setAttribute(name, new BufferAttribute(array, vertexData[name as keyof typeof vertexData]))
  quads.computeBoundingSphere()
  return { quads, anchors }
}

const isSprite = (label: Label): label is Sprite => 'isSprite' in label

const columnLength = ({ matrixWorld }: Label, column: number) =>
  point.setFromMatrixColumn(matrixWorld, column).length()

function sizingOf(label: Label): number {
  const material = label.material as SpriteMaterial
  if (!isSprite(label) || material.sizeAttenuation) return sizing.inModel
  return materialDataOf(material).tavikScreenFacingAllProjections ? sizing.throughEveryLens : sizing.onScreen
}
