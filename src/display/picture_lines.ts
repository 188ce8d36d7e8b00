import {
  type Line,
  type LineBasicMaterial,
  type Material,
  Matrix4,
  type Object3D,
  type Points,
  type PointsMaterial,
  type Vector3,
} from 'three'
import { installBehindEverything, isBehindEverything } from '../base/view/shader_patches.ts'
import type { App, Module } from './app.ts'
import { createEdgeLineMaterial, type EdgeLineMaterial } from './core/edge_line_material.ts'
import { largestLineCount, makeEdgeLineObject } from './core/edge_line_table.ts'
import { facesOfLines, sameNormals } from './core/line_faces.ts'
import { placePoints, verticesOfPieces } from './core/merged/merge_geometry.ts'
import { createMergedSet, type MergeKind, type MergeTraits } from './core/merged/merged_set.ts'
import { placeOfMost } from './core/place_of_most.ts'
import type { Redraw } from './redraw.ts'

/** In CSS pixels of the view, like the edges of the model. */
const lineWidth = 0.75

type ThinLine = Line & { material: LineBasicMaterial }

/**
 * To the graphics card curves, dimension lines and the grid are one pixel wide, however large the picture: in one of 4,000
 * pixels nobody would see them. While a picture is drawn, strips of the right width stand in for them, merged as the edges are.
 */
export function createPictureLines({ session, opened, notices }: App, { drawWithoutTrace }: Redraw) {
  /** Runs the draws of a picture that has so many pixels for a CSS pixel of the view. */
  function drawForPicture(pixelScale: number, draw: () => void) {
    const { scene, renderer } = session.shell
    notices.tell('pictureBegins')
    const lines: ThinLine[] = []
    const points = new Set<PointsMaterial>()
    /** Their size on the screen is unknown to the library: beside a seam it would leave out one that reaches over. */
    const labels: Object3D[] = []
    scene.updateMatrixWorld()
    scene.traverseVisible((object) => {
      if (isThinLine(object)) lines.push(object)
      else if ('isSprite' in object && object.frustumCulled) labels.push(object)
      else if ('isPoints' in object) points.add((object as Points).material as PointsMaterial)
    })
    const wide = lineWidth * pixelScale > 1 ? lines : []
    const wideMaterials = new Map<Material, EdgeLineMaterial>()
    const strips = createMergedSet(wideLines(wideMaterials), opened.millimetersPerModelUnit)
    const restorePoints = scalePoints(points, pixelScale / renderer.getPixelRatio())
    const thinMaterials = new Set(wide.map(({ material }) => material))
    // What is merged of the model stays good from one piece of the picture to the next.
    try {
      const round = strips.listAll()
      for (const line of wide) round.add(line)
      round.end()
      scene.add(strips.group)
      for (const material of thinMaterials) material.visible = false
      for (const label of labels) label.frustumCulled = false
      drawWithoutTrace(draw)
    } finally {
      for (const material of thinMaterials) material.visible = true
      for (const label of labels) label.frustumCulled = true
      strips.group.removeFromParent()
      strips.dispose()
      for (const material of wideMaterials.values()) material.dispose()
      restorePoints()
    }
  }

  return { drawForPicture } satisfies Module
}

/** Lines of several colours are left as they are. */
function isThinLine(object: Object3D): object is ThinLine {
  const { isLine, material } = object as Partial<ThinLine>
  return (
    isLine === true && material?.isLineBasicMaterial === true && material.visible && !material.vertexColors
  )
}

/** The graphics card counts their size in pixels of the screen. */
function scalePoints(materials: ReadonlySet<PointsMaterial>, factor: number): () => void {
  const sizes = [...materials].map((material) => [material, material.size] as const)
  for (const [material, size] of sizes) if (!material.sizeAttenuation) material.size = size * factor
  return () => {
    for (const [material, size] of sizes) material.size = size
  }
}

function wideLines(materials: Map<Material, EdgeLineMaterial>): MergeKind<ThinLine, MergeTraits> {
  function wideMaterialOf(thin: LineBasicMaterial): EdgeLineMaterial {
    let wide = materials.get(thin)
    if (!wide) {
      wide = createEdgeLineMaterial({
        color: thin.color,
        opacity: thin.transparent ? thin.opacity : 1,
        width: lineWidth,
        closesCorners: true,
      })
      const { transparent, depthTest, depthWrite, clippingPlanes } = thin
      Object.assign(wide, { transparent, depthTest, depthWrite, clippingPlanes })
      if (isBehindEverything(thin)) installBehindEverything(wide)
      materials.set(thin, wide)
    }
    return wide
  }

  return {
    capacity: largestLineCount,
    traitsOf: (line) => ({
      key: `${line.material.id} ${line.renderOrder}`,
      content: line.geometry,
      size: verticesOfPieces(line).length / 2,
    }),
    merge(parts) {
      const { material, renderOrder } = parts[0]!.source
      const origin = placeOfMost(parts)
      const matrixWorld = new Matrix4().setPosition(origin)
      const placed = parts.map(({ source }) => pointsOf(source, origin))
      const faces = facesOfLines(placed)
      const lines = placed.map((positions, line) => ({
        lines: { positions, normals: sameNormals(faces[line]!, positions.length / 3) },
        matrixWorld,
      }))
      const merged = makeEdgeLineObject(lines, wideMaterialOf(material), () => false)
      merged.drawable.renderOrder = renderOrder
      return merged
    },
  }
}

/** Start and end of each line as they stand in the world, counted from `origin`. */
function pointsOf(line: Line, origin: Vector3): Float32Array {
  const position = line.geometry.getAttribute('position')
  const vertices = verticesOfPieces(line)
  const points = new Float32Array(vertices.length * 3)
  vertices.forEach((vertex, index) => {
    points[index * 3] = position.getX(vertex)
    points[index * 3 + 1] = position.getY(vertex)
    points[index * 3 + 2] = position.getZ(vertex)
  })
  placePoints(points, line.matrixWorld, origin, points, 0)
  return points
}
