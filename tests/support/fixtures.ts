import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import rhino3dm, { type File3dm, type RhinoModule } from 'rhino3dm/rhino3dm.module.js'

const cacheFolder = fileURLToPath(new URL('../../.cache/fixtures', import.meta.url))

/** Models that people made in practice; they stand beside the project on some machines only. */
export const practiceModels = fileURLToPath(new URL('../../../shared/models', import.meta.url))

let pendingCore: Promise<RhinoModule> | undefined

export function readingCore(): Promise<RhinoModule> {
  pendingCore ??= rhino3dm()
  return pendingCore
}

/**
 * Writes a .3dm file once and keeps it: the core writes meshes at about 1 MB a second. The kept file is made anew when
 * the function that fills it, or what it was told, changes.
 */
export async function modelFile(
  name: string,
  fill: (core: RhinoModule, document: File3dm) => void,
  options: unknown = null,
): Promise<{ path: string; bytes: Uint8Array<ArrayBuffer> }> {
  const hash = createHash('sha256')
    .update(`${fill}${JSON.stringify(options)}`)
    .digest('hex')
    .slice(0, 12)
  const path = join(cacheFolder, `${name}-${hash}.3dm`)
  if (!existsSync(path)) {
    const core = await readingCore()
    const document = new core.File3dm()
    fill(core, document)
    const writing = new core.File3dmWriteOptions()
    writing.version = 7
    const bytes = document.toByteArrayOptions(writing)
    document.delete()
    mkdirSync(cacheFolder, { recursive: true })
    writeFileSync(`${path}.${process.pid}`, bytes)
    renameSync(`${path}.${process.pid}`, path)
  }
  return { path, bytes: new Uint8Array(readFileSync(path)) }
}

export interface FacadeOptions {
  panels: number
  layers: number
}

/**
 * A façade of flat panels, 1.2 × 3 m each with a folded edge, in millimetres. Panel "GB-312" is the 312th. Every panel
 * has a name, a layer (one per floor) and two user strings.
 */
export function facadeFile({ panels, layers }: FacadeOptions) {
  return modelFile(
    `facade-${panels}`,
    (core, document) => {
      document.settings().modelUnitSystem = core.UnitSystem.Millimeters
      const layerTable = document.layers()
      for (let floor = 1; floor <= layers; floor++) {
        const shade = 90 + ((floor * 37) % 120)
        layerTable.addLayer(`${floor}F 面板`, { r: shade, g: 140, b: 255 - shade, a: 255 })
      }
      const objects = document.objects()
      const perFloor = Math.ceil(panels / layers)
      for (let index = 0; index < panels; index++) {
        const floor = Math.floor(index / perFloor)
        const x = (index % perFloor) * 1220
        const z = floor * 3020
        const mesh = new core.Mesh()
        const vertices = mesh.vertices()
        const corners: [number, number, number][] = [
          [x, 0, z],
          [x + 1200, 0, z],
          [x + 1200, 0, z + 3000],
          [x, 0, z + 3000],
          [x + 1200, 40, z],
          [x + 1200, 40, z + 3000],
        ]
        for (const corner of corners) vertices.add(...corner)
        const faces = mesh.faces()
        faces.addQuadFace(0, 1, 2, 3)
        faces.addQuadFace(1, 4, 5, 2)
        mesh.normals().computeNormals()
        const attributes = new core.ObjectAttributes()
        attributes.name = `GB-${index + 1}`
        attributes.layerIndex = floor
        attributes.setUserString('板号', `GB-${index + 1}`)
        attributes.setUserString('楼层', `${floor + 1}F`)
        objects.addMesh(mesh, attributes)
        for (const wrapper of [attributes, faces, vertices, mesh]) wrapper.delete()
      }
    },
    { panels, layers },
  )
}

/** One free-form surface without a saved mesh, in millimetres. */
export function freeFormFile(size: { width: number; length: number; height: number }) {
  return modelFile(
    `free-form-${size.width}`,
    (core, document) => {
      document.settings().modelUnitSystem = core.UnitSystem.Millimeters
      const count = 8
      const surface = core.NurbsSurface.create(3, false, 4, 4, count, count)
      surface.knotsU().createUniformKnots(1)
      surface.knotsV().createUniformKnots(1)
      for (let i = 0; i < count; i++) {
        for (let j = 0; j < count; j++) {
          const [x, y] = [i / (count - 1), j / (count - 1)]
          const z = Math.sin(Math.PI * x) * Math.cos(4 * y)
          surface.points().set(i, j, [x * size.width, y * size.length, z * size.height, 1])
        }
      }
      document.objects().addBrep(core.Brep.createFromSurface(surface), null)
    },
    size,
  )
}

/**
 * Things of known size that lie on the ground, in any unit: a cylinder of radius 300 mm, a box of 2 × 1 × 0.5 m, a circle of
 * radius 500 mm and a closed polyline around 2 ㎡. `away`: so many millimetres from the model's origin, along X and Y.
 */
export function knownSizesFile(unit: 'Millimeters' | 'Meters' | 'Inches', away = 0) {
  return modelFile(
    `known-sizes-${unit.toLowerCase()}-${away}`,
    (core, document) => {
      const size = { Millimeters: 1, Meters: 0.001, Inches: 1 / 25.4 }[unit]
      document.settings().modelUnitSystem = core.UnitSystem[unit]
      const objects = document.objects()
      const base = new core.Circle(300 * size)
      base.center = [away * size, away * size, 0]
      objects.addBrep(new core.Cylinder(base, 1000 * size).toBrep(true, true), null)
      const box = [away + 1000, away - 500, 0, away + 3000, away + 500, 500].map((side) => side * size)
      objects.addBrep(core.Brep.createFromBoundingBox(new core.BoundingBox(...box)), null)
      const circle = new core.Circle(500 * size)
      circle.center = [away * size, (away + 2000) * size, 0]
      objects.addCircle(circle, null)
      const outline = new core.Polyline(5)
      for (const [x, y] of [
        [1000, 1500],
        [3000, 1500],
        [3000, 2500],
        [1000, 2500],
        [1000, 1500],
      ])
        outline.add((away + x!) * size, (away + y!) * size, 0)
      objects.addPolyline(outline, null)
    },
    { unit, away },
  )
}
