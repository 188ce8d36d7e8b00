import {
  BoxGeometry,
  BufferGeometry,
  Float32BufferAttribute,
  type Line,
  Mesh,
  MeshStandardMaterial,
  type Object3D,
  PlaneGeometry,
  Vector3,
} from 'three'
import { cloneTree } from '../../src/base/model/clone_tree.ts'
import type { AnnotationRecord } from '../../src/base/model/decoded_objects.ts'
import { LabelMaker } from '../../src/open_model/labels/label_sprites.ts'
import { buildAnnotation } from '../../src/opening/loader/annotation_objects.ts'
import { attributesOf, recordOf } from './decoded_records.ts'
import { blockOf, dot, joinedCurve, polysurface, text } from './edited_model.ts'
import { labelSurface } from './label_surface.ts'

function solid(): Mesh {
  const mesh = new Mesh(new BoxGeometry(2, 1, 3), new MeshStandardMaterial())
  mesh.userData = { objectType: 'Extrusion', attributes: { id: 'solid', layerIndex: 1 } }
  return mesh
}

function outline(): Line {
  const line = joinedCurve(3)
  line.geometry.setAttribute('position', new Float32BufferAttribute([0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 0, 0], 3))
  return line
}

/** Has so many triangles that rays find them through a tree. */
function curvedSurface(): Mesh {
  const geometry = new PlaneGeometry(3, 2, 20, 10)
  const half = geometry.index!.count / 2
  const brepFaceGroups = [0, 1].map((faceIndex) => ({ faceIndex, start: faceIndex * half, count: half }))
  const mesh = new Mesh(geometry, new MeshStandardMaterial())
  const attributes = { id: 'curved', layerIndex: 2 }
  mesh.userData = { objectType: 'Brep', brepFaceCount: 2, brepFaceGroups, attributes }
  return mesh
}

/** A text that lies in its plane, or a dimension: both as the loader makes them. */
function drawing(kind: 'Text' | 'DimLinear'): Object3D {
  const annotation = {
    kind,
    text: '缝宽',
    plane: { origin: [0, 0, 0], xAxis: [1, 0, 0], yAxis: [0, 1, 0], zAxis: [0, 0, 1] },
    textPoint: [1, 0, 0],
    textDirection: null,
    displayLines: kind === 'Text' ? [] : [{ from: [0, 0, 0], to: [2, 0, 0] }],
    style: {
      textHeight: 0.5,
      textGap: 0.1,
      dimensionScale: 1,
      textLayout: {
        location: 0,
        orientation: 0,
        angleStyle: 1,
        verticalAlignment: 3,
        horizontalAlignment: 0,
      },
    },
  } as unknown as AnnotationRecord
  const record = recordOf('Annotation', annotation, attributesOf(kind))
  return buildAnnotation(record as never, new LabelMaker(labelSurface))
}

/** As the loader leaves what is no text. */
function keepMatrix(object: Object3D) {
  if ('isSprite' in object) return
  object.updateMatrix()
  object.matrixAutoUpdate = false
}

/** One of each kind, a block of blocks, two placements of a block with the same parts, and two panels side by side with their numbers. */
export function someObjects(): Object3D[] {
  const members = [polysurface(2), joinedCurve(2)]
  const placement = () =>
    blockOf(...members.map((part) => Object.assign(part.clone(), { userData: { ...part.userData } })))
  const placed: [Object3D, x: number, y: number][] = [
    [polysurface(2), 0, 0],
    [polysurface(3), 2.1, 0],
    [text('GB-1', 0.4), 1.6, 0.5],
    [dot('GB-2'), 3, 0.5],
    [joinedCurve(18), 8, 3],
    [joinedCurve(2), 0, 3],
    [blockOf(polysurface(1), joinedCurve(2)), 4, 6],
    [blockOf(blockOf(polysurface(2), joinedCurve(3)), blockOf(polysurface(1)), polysurface(3)), -4, 6],
    [text('A', 3), 8, 6],
    [dot('B'), 0, 9],
    [solid(), 4, 9],
    [drawing('Text'), 8, 12],
    [drawing('DimLinear'), 0, 12],
    [curvedSurface(), 4, 12],
    [outline(), 2, 15],
    [placement(), 8, 15],
    [placement(), 8, 18],
  ]
  for (const [object, x, y] of placed) object.position.set(x, y, 0)
  for (const [object] of placed) object.traverse(keepMatrix)
  // As light as the loader makes them.
  return placed.map(([object]) => cloneTree(object))
}

const paneGeometry = new BufferGeometry().setFromPoints([
  new Vector3(),
  new Vector3(0.9, 0, 0),
  new Vector3(0, 0.9, 0),
])

/** More panes than are drawn one by one, and large enough on the screen to show their edges. */
export function someGlass(): Object3D[] {
  const material = new MeshStandardMaterial({ transparent: true, opacity: 0.4 })
  return Array.from({ length: 310 }, (_, number) => {
    const pane = new Mesh(paneGeometry, material)
    pane.position.set(12 + (number % 20), Math.floor(number / 20), 0)
    pane.userData = { objectType: 'Mesh', attributes: { id: `pane-${number}`, layerIndex: 1 } }
    return pane
  })
}

/** A façade of placed blocks, made as the loader does: a part has the same geometry, material and records in all of them. */
export function someUnits(): Object3D[] {
  const glass = new MeshStandardMaterial({ transparent: true, opacity: 0.4 })
  const frame = new MeshStandardMaterial({ color: '#884422' })
  const parts = [polysurface(1), polysurface(2), joinedCurve(1), new Mesh(paneGeometry, glass)]
  parts[1]!.userData['attributes'].layerIndex = 2
  ;(parts[1] as Mesh).material = frame
  parts[3]!.userData = { objectType: 'Mesh', attributes: { id: 'glass', layerIndex: 1 } }
  for (const [at, part] of parts.entries()) part.position.z = at / 4
  const master = blockOf(...parts)
  master.traverse(keepMatrix)
  return Array.from({ length: 8 }, (_, number) => {
    const unit = cloneTree(master)
    unit.userData = { ...unit.userData, attributes: { ...unit.userData['attributes'], id: `unit-${number}` } }
    unit.matrix.setPosition((number % 4) * 3, -4 - Math.floor(number / 4) * 2, 0)
    return unit
  })
}
