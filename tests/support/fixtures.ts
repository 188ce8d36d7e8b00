import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import rhino3dm, { type File3dm, type RhinoModule } from 'rhino3dm/rhino3dm.module.js'
import { addCompany, inCompany } from './company.ts'

const cacheFolder = fileURLToPath(new URL('../../.cache/fixtures', import.meta.url))

/** Models that people made in practice; they stand beside the project on some machines only. */
export const practiceModels = fileURLToPath(new URL('../../../shared/models', import.meta.url))

/** Name and bytes of each of them; none where they are missing. */
export const practiceFiles = (existsSync(practiceModels) ? readdirSync(practiceModels) : [])
  .filter((name) => name.endsWith('.3dm'))
  .map((name): [name: string, read: () => Promise<Uint8Array>] => [
    name,
    async () => new Uint8Array(readFileSync(join(practiceModels, name))),
  ])

const companyCode = readFileSync(fileURLToPath(new URL('company.ts', import.meta.url)), 'utf8')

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
    .update(`${fill}${JSON.stringify(options)}${inCompany ? companyCode : ''}`)
    .digest('hex')
    .slice(0, 12)
  const path = join(cacheFolder, `${name}-${hash}.3dm`)
  if (!existsSync(path)) {
    const core = await readingCore()
    const document = new core.File3dm()
    fill(core, document)
    if (inCompany) addCompany(core, document)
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

export interface UnitFacadeOptions {
  units: number
  /** The parts of a unit are spread over so many. */
  layers: number
}

const partsOfUnit = 30

/**
 * A façade of placed blocks in millimetres, a hundred on each floor: units of 1.5 × 3.6 m with 30 parts each, as profiles, gaskets
 * and glasses are. Unit "DY-312" is the 312th.
 */
export function unitFacadeFile({ units, layers }: UnitFacadeOptions) {
  return modelFile(
    `unit-facade-${units}-${layers}`,
    (core, document) => {
      document.settings().modelUnitSystem = core.UnitSystem.Millimeters
      const solids: unknown[] = []
      const looks: unknown[] = []
      for (let part = 0; part < partsOfUnit; part++) {
        if (part < layers) {
          const shade = 90 + ((part * 37) % 120)
          document.layers().addLayer(`构件 ${part + 1}`, { r: shade, g: 140, b: 255 - shade, a: 255 })
        }
        // Posts and rails, each in front of the one before.
        const [x, z] = [(part % 5) * 300, Math.floor(part / 5) * 600]
        const box = part % 2 ? [x, 0, z, x + 60, 120, z + 600] : [x, 20, z, x + 300, 26 + part, z + 590]
        solids.push(core.Brep.createFromBoundingBox(new core.BoundingBox(...box)))
        const look = new core.ObjectAttributes()
        look.layerIndex = part % layers
        looks.push(look)
      }
      const table = document.instanceDefinitions()
      const block = table.get(table.add('单元板', '', '', '', [0, 0, 0], solids, looks)).id
      for (let unit = 0; unit < units; unit++) {
        const place = core.Transform.translationXYZ((unit % 100) * 1520, 0, Math.floor(unit / 100) * 3620)
        const attributes = new core.ObjectAttributes()
        attributes.name = `DY-${unit + 1}`
        attributes.setUserString('板号', `DY-${unit + 1}`)
        document.objects().addInstanceObject(new core.InstanceReference(block, place), attributes)
      }
    },
    { units, layers, partsOfUnit },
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

export interface PlanOptions {
  /** Walls as closed outlines, as loose lines on both sides, or as one line each. */
  walls: 'outlines' | 'loose' | 'single'
  /** Flat meshes below the lines. */
  floors?: boolean
}

/**
 * The plan of a house of 10 × 8 m, in millimetres. Its outer walls are 240 mm thick, the inner ones 120; the large room is
 * 5,640 mm wide, the small ones 3,760. A door of 900 mm stands open, and below the house lies a terrace with corners rounded at
 * 800 mm.
 */
export function planFile({ walls, floors = false }: PlanOptions) {
  return modelFile(
    `plan-${walls}-${floors}`,
    (core, document) => {
      document.settings().modelUnitSystem = core.UnitSystem.Millimeters
      const objects = document.objects()
      const at = (x: number, y: number) => [x, y, 0]
      const addOutline = (left: number, bottom: number, right: number, top: number) => {
        const corners = [at(left, bottom), at(right, bottom), at(right, top), at(left, top), at(left, bottom)]
        if (walls === 'outlines') {
          const outline = new core.Polyline(5)
          for (const [x, y, z] of corners) outline.add(x, y, z)
          objects.addPolyline(outline, null)
        } else {
          for (let side = 0; side < 4; side++) objects.addLine(corners[side], corners[side + 1])
        }
      }
      const rooms = [
        [240, 240, 5880, 7760],
        [6000, 240, 9760, 4000],
        [6000, 4120, 9760, 7760],
      ] as const
      addOutline(0, 0, 10000, 8000)
      if (walls === 'single') {
        objects.addLine(at(6000, 0), at(6000, 8000))
        objects.addLine(at(6000, 4000), at(10000, 4000))
      } else {
        for (const [left, bottom, right, top] of rooms) addOutline(left, bottom, right, top)
        for (const jamb of [1000, 1900]) objects.addLine(at(5880, jamb), at(6000, jamb))
      }
      for (const [left, bottom, right, top] of floors ? rooms : []) {
        const mesh = new core.Mesh()
        for (const [x, y, z] of [at(left, bottom), at(right, bottom), at(right, top), at(left, top)])
          mesh.vertices().add(x, y, z)
        mesh.faces().addQuadFace(0, 1, 2, 3)
        mesh.normals().computeNormals()
        objects.addMesh(mesh, null)
      }

      const round = Math.SQRT1_2
      const hinge = walls === 'single' ? 6000 : 5880
      const door = new core.PolyCurve()
      door.appendLine(new core.Line(at(hinge, 1000), at(hinge - 900, 1000)))
      door.appendArc(
        core.Arc.createFromPoints(
          at(hinge - 900, 1000),
          at(hinge - 900 * round, 1000 + 900 * round),
          at(hinge, 1900),
        ),
      )
      objects.addCurve(door, null)

      const beside = 800 * (1 - round)
      const terrace = new core.PolyCurve()
      terrace.appendLine(new core.Line(at(0, -400), at(0, -2200)))
      terrace.appendArc(core.Arc.createFromPoints(at(0, -2200), at(beside, beside - 3000), at(800, -3000)))
      terrace.appendLine(new core.Line(at(800, -3000), at(9200, -3000)))
      terrace.appendArc(
        core.Arc.createFromPoints(at(9200, -3000), at(10000 - beside, beside - 3000), at(10000, -2200)),
      )
      terrace.appendLine(new core.Line(at(10000, -2200), at(10000, -400)))
      terrace.appendLine(new core.Line(at(10000, -400), at(0, -400)))
      objects.addCurve(terrace, null)
    },
    { walls, floors },
  )
}
