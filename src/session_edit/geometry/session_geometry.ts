import {
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  Line,
  LineBasicMaterial,
  Loader,
  type Material,
  Mesh,
  MeshStandardMaterial,
  type Object3D,
  Points,
  PointsMaterial,
  Vector3,
} from 'three'
import { bendsOf } from '../../base/model/curve_sides.ts'
import type { CompactGeometryMetadata } from '../../base/model/decoded_objects.ts'
import { disposeModelTree } from '../../base/model/disposal.ts'
import { dataOf, materialDataOf, type SceneObjectData } from '../../base/model/object_data.ts'
import type { ObjectType } from '../../base/model/object_types.ts'
import type { SelectionItem } from '../../base/model/selection_item.ts'
import { drawColorFromHex } from '../../base/view/colors.ts'
import { installLineLift } from '../../base/view/line_lift.ts'
import type { App, Module } from '../app.ts'
import { withoutRepeats } from '../core/polyline_cuts.ts'
import type { SurfaceShape } from '../core/surface_shapes.ts'
import { createWideLine } from '../core/wide_line.ts'
import type { EditSteps } from '../history/edit_steps.ts'
import type { SelectionQueries } from '../selection_queries.ts'
import type { StructureRefresh } from '../structure/structure_refresh.ts'

/** The shape of a curve between its points, in the file format's words: straight steps, or drawn with so many of them. */
export type SessionCurveType = 'PolylineCurve' | 'NurbsCurve'

/** A curve made from another one is straight or round between its points as that is. */
export function curveTypeOf(source: Line): SessionCurveType {
  return bendsOf(source).length > 0 ? 'NurbsCurve' : 'PolylineCurve'
}

interface CurveOptions {
  readonly type?: SessionCurveType
  readonly width?: number
  /** What the curve was made from. */
  readonly source?: Object3D | null
}

interface SurfaceOptions {
  readonly material?: Material
  readonly uv?: readonly number[]
  /** What the surface was made from. */
  readonly source?: Object3D | null
}

const curveColor = '#ff7a1a'
const surfaceColor = '#ffffff'
const duplicatedEdgeColor = '#ff2aa1'

/** Pixels. A copied edge must be seen on the edge itself. */
const lineWidths = { curve: 2, duplicatedEdge: 2.5 }

/** The display gives each object a copy in its own colour. */
const looks = {
  point: new PointsMaterial({ size: 9, sizeAttenuation: false }),
  curve: new LineBasicMaterial({ depthWrite: false }),
  surface: new MeshStandardMaterial({ side: DoubleSide, metalness: 0, roughness: 0.78 }),
}
for (const material of Object.values(looks)) material.name = Loader.DEFAULT_MATERIAL_NAME
installLineLift(looks.curve)
materialDataOf(looks.surface).tavikIsSketch = true

/**
 * Points, curves and surfaces that are made in the session. They stand in the model like objects of the file, so everything
 * that works on those works on them; undo takes them out and keeps them for redo.
 */
export function createSessionGeometry(
  { session, opened, display, selection, edit }: App,
  { changePresence }: EditSteps,
  { registerStructureEdit }: StructureRefresh,
  { withParts, withStandIns }: SelectionQueries,
) {
  const state = session.edit

  function makePoint(point: Vector3): Object3D {
    const object = new Points(pointGeometry([new Vector3()]), looks.point)
    return dress(object, point, '点', { objectType: 'Point', geometry: {} })
  }

  /** Null for points that make no curve. */
  function makeCurve(
    prefix: string,
    given: readonly Vector3[],
    { type = 'PolylineCurve', width = lineWidths.curve, source }: CurveOptions = {},
  ): Object3D | null {
    const points = withoutRepeats(given)
    const [start] = points
    if (!start || points.length < 2 || !points.every(isFinitePoint)) return null
    const places = toOwnFrame(points, start)
    const line = new Line(pointGeometry(places), looks.curve)
    line.add(createWideLine(places, width))
    const isStraight = points.length === 2
    const curveType = isStraight ? 'LineCurve' : type
    return dress(line, start, prefix, { objectType: 'Curve', geometry: { curveType } }, source)
  }

  /** Keeps a colour of its own on every layer. An edge ends at corners: what bends in between is round. */
  function makeDuplicatedEdge(given: readonly Vector3[], source: Object3D): Object3D | null {
    const line = makeCurve('', given, { type: 'NurbsCurve', width: lineWidths.duplicatedEdge, source })
    if (!line) return null
    state.drawnCurveObjects.delete(line)
    state.duplicatedEdgeObjects.add(line)
    line.name = `复制边缘 ${state.duplicatedEdgeObjects.size}`
    line.renderOrder = 13
    const data = dataOf(line)
    data.attributes = {
      ...data.attributes!,
      name: line.name,
      colorSource: { name: 'ColorFromObject', value: 1 },
      drawColor: drawColorFromHex(duplicatedEdgeColor),
    }
    return line
  }

  function makeSurface(
    prefix: string,
    { vertices, triangles }: SurfaceShape,
    { material = looks.surface, uv, source }: SurfaceOptions = {},
  ): Object3D | null {
    const [start] = vertices
    if (!start || triangles.length < 3 || !vertices.every(isFinitePoint)) return null
    const geometry = pointGeometry(toOwnFrame(vertices, start))
    geometry.setIndex([...triangles])
    geometry.computeVertexNormals()
    if (uv) geometry.setAttribute('uv', new BufferAttribute(new Float32Array(uv), 2))
    const mesh = new Mesh(geometry, material)
    const facts = { objectType: 'Surface', brepFaceCount: 1, geometry: { faceCount: 1 } } as const
    return dress(mesh, start, prefix, facts, source)
  }

  /**
   * Positions count from the first point: in single precision a site in survey coordinates would lose whole centimetres.
   */
  function toOwnFrame(points: readonly Vector3[], start: Vector3): Vector3[] {
    const origin = toModel(start)
    return points.map((point) => toModel(point).sub(origin))
  }

  const toModel = (point: Vector3) => session.opened.currentModel!.worldToLocal(point.clone())

  function dress(
    object: Object3D,
    start: Vector3,
    prefix: string,
    {
      objectType,
      geometry,
      ...facts
    }: SceneObjectData & { objectType: ObjectType; geometry: CompactGeometryMetadata },
    source?: Object3D | null,
  ): Object3D {
    const layerIndex = layerForNewObject(source)
    const layerColor = opened.modelLayers()[layerIndex]?.color
    const ownColor = drawColorFromHex(objectType === 'Surface' ? surfaceColor : curveColor)
    object.position.copy(toModel(start))
    object.name = `${prefix} ${state.drawnCurveObjects.size + 1}`
    object.renderOrder = objectType === 'Surface' ? 14 : 15
    state.drawnCurveObjects.add(object)
    Object.assign(dataOf(object), facts, {
      objectType,
      tavikSessionOnly: true,
      attributes: {
        name: object.name,
        layerIndex,
        drawColor: layerColor ?? ownColor,
        geometry,
      },
    } satisfies SceneObjectData)
    return object
  }

  /**
   * The current layer takes what is made. While it cannot be seen, what was made from an object stands on the layer of that
   * object: else a curve that is split would vanish.
   */
  function layerForNewObject(source: Object3D | null = null): number {
    const { currentLayerIndex } = session.opened
    const takesIt = currentLayerIndex >= 0 && (!source || opened.requestLayer(currentLayerIndex).visible)
    const origin = source ?? session.opened.primarySelectedObject
    return Math.max(0, takesIt || !origin ? currentLayerIndex : opened.layerIndexOf(origin))
  }

  /** Of what a tool made, undo may have taken some away again. */
  const keptOf = (made: readonly Object3D[]) => made.filter(({ parent }) => parent !== null)

  /** For the message that tells of new objects; empty while all of them are seen. */
  function unseenNote(objects: readonly Object3D[]): string {
    if (objects.every(opened.isVisibleInModel)) return ''
    return '；但当前图层或该类物件的显示已关闭，暂时看不到'
  }

  /**
   * Puts new objects into the model as one undo entry; false when there is nothing to add or it could not be recorded. With `madeFrom`
   * they are selected, by redo as well, and undo selects again what they were made from. Without it the selection stays.
   */
  function addToModel(
    label: string,
    objects: readonly Object3D[],
    madeFrom?: readonly SelectionItem[],
  ): boolean {
    if (objects.length === 0) return false
    const undo = () =>
      changePresence(objects, () => {
        detach(objects)
        selectAgain(madeFrom ?? [])
      })
    const putIn = () => {
      attach(objects)
      if (madeFrom) edit.reselectObjects(objects, 'mixed', { preserveView: true })
    }
    const redo = () => changePresence(objects, putIn)
    // Also on a layer that is deleted, when there is no other: they come back with it.
    const add = () => {
      putIn()
      return true
    }
    return edit.performEdit({ label, undo, redo }, add) === ''
  }

  function selectAgain(selectionItems: readonly SelectionItem[]) {
    if (selectionItems.length === 0) return
    const roots = selectionItems.flatMap((item) => item.roots)
    edit.reselectObjects(roots, 'mixed', { preserveView: true, selectionItems })
  }

  /** `replaced`: what they take the place of, or leave it to again. */
  function attach(objects: readonly Object3D[], replaced: readonly Object3D[] = []) {
    const coming = withStandIns(objects)
    for (const object of coming) session.opened.currentModel!.add(object)
    opened.unmarkSessionRemoved(coming)
    for (const object of withParts(objects)) {
      if (!opened.returnObjectFlags(object)) opened.showAmongIsolated(object)
    }
    refreshAfterChange([...objects, ...replaced])
  }

  function detach(objects: readonly Object3D[], replaced: readonly Object3D[] = []) {
    const leaving = withParts(objects)
    if (leaving.some((object) => session.opened.selectedMembers.has(object))) selection.clearSelection()
    for (const object of leaving) {
      display.disposeSessionObjectMaterials(object)
      opened.keepObjectFlags(object)
    }
    const gone = withStandIns(objects)
    for (const object of gone) object.removeFromParent()
    // What was measured and written on them goes, too.
    opened.markSessionRemoved(gone)
    refreshAfterChange([...objects, ...replaced])
  }

  function refreshAfterChange(objects: readonly Object3D[]) {
    registerStructureEdit(withParts(objects))
    edit.refreshEditMenuState()
  }

  function disposeSessionGeometry() {
    disposeObjects(state.drawnCurveObjects)
  }

  function disposeDuplicatedEdges() {
    disposeObjects(state.duplicatedEdgeObjects)
  }

  return {
    makePoint,
    makeCurve,
    makeDuplicatedEdge,
    makeSurface,
    addToModel,
    selectAgain,
    attach,
    detach,
    keptOf,
    unseenNote,
    disposeSessionGeometry,
    disposeDuplicatedEdges,
  } satisfies Module
}

export type SessionGeometry = ReturnType<typeof createSessionGeometry>

/** Also those that undo has taken out of the model. */
function disposeObjects(objects: Set<Object3D>) {
  for (const object of objects) {
    object.removeFromParent()
    disposeModelTree(object)
  }
  objects.clear()
}

const isFinitePoint = (point: Vector3) => point.toArray().every(Number.isFinite)

function pointGeometry(points: readonly Vector3[]): BufferGeometry {
  const geometry = new BufferGeometry().setFromPoints([...points])
  geometry.computeBoundingSphere()
  return geometry
}
