/*
 * Builds files that each hold one kind of object, decodes them repeatedly in Node.js and turns the
 * times into readable figures. The makers fill a document through the core and yield its bytes.
 * measureObjects takes these one file after another, counts the decoded objects, and derives a
 * rate from the median time and a share from a separate run. The free-form panel comes first,
 * because its first decode is reported apart from the later ones.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { decodeFile } from '../tests/support/decode.ts'
import { facadeFile, freeFormFile, modelFile, practiceModels } from '../tests/support/fixtures.ts'
import { shareOutsideCore } from './core_share.ts'
import { median, ms } from './figures.ts'

/**
 * Decodes per median unless a caller asks for another number.
 */
const repetitions = 7

/** A file of 1,000 boxes, each one polysurface of six faces. */
function boxFile(savedMeshes: boolean) {
  return modelFile(
    savedMeshes ? 'boxes-with-meshes' : 'boxes-without-meshes',
    (core, document) => {
      for (let index = 0; index < 1000; index++) {
        // Boxes are 1000 wide and start 2000 apart, so they never touch: the second spans x from
        // 2000 to 3000.
        const corners = [
          [index * 2000, 0, 0],
          [index * 2000 + 1000, 2000, 3000],
        ]
        const brep = core.Brep.createFromBox(new core.Box(new core.BoundingBox(...corners)))
        const faces = brep.faces()
        // Without saved meshes the condition fails at once, so the boxes keep their faces but get
        // no mesh.
        for (let face = 0; savedMeshes && face < faces.count; face++) {
          const surface = faces.get(face)
          const [[u0, u1], [v0, v1]] = [surface.domain(0), surface.domain(1)]
          const mesh = new core.Mesh()
          // The corners go round the face's parameter range in order. Swapping the last two would
          // make the quad cross itself.
          mesh.vertices().add(...surface.pointAt(u0, v0))
          mesh.vertices().add(...surface.pointAt(u1, v0))
          mesh.vertices().add(...surface.pointAt(u1, v1))
          mesh.vertices().add(...surface.pointAt(u0, v1))
          mesh.faces().addQuadFace(0, 1, 2, 3)
          mesh.normals().computeNormals()
          surface.setMesh(mesh, core.MeshType.Render)
          // The core's objects live in WebAssembly memory, which the garbage collector does not
          // free; 6,000 meshes would pile up here.
          mesh.delete()
        }
        document.objects().addBrep(brep, null)
        brep.delete()
      }
    },
    { savedMeshes },
  )
}

function extrusionFile() {
  return modelFile('extrusions', (core, document) => {
    for (let index = 0; index < 1000; index++) {
      const corners = [
        [index * 2000, 0, 0],
        [index * 2000 + 1000, 2000, 3000],
      ]
      const extrusion = core.Extrusion.createBoxExtrusion(
        new core.Box(new core.BoundingBox(...corners)),
        true,
      )
      const mesh = new core.Mesh()
      // These points do not follow the box. Only the amount matters: 24 vertices, four for each of
      // six quads, the last using 20 to 23.
      for (let vertex = 0; vertex < 24; vertex++) mesh.vertices().add(vertex, vertex % 5, vertex % 7)
      for (let quad = 0; quad < 6; quad++)
        mesh.faces().addQuadFace(quad * 4, quad * 4 + 1, quad * 4 + 2, quad * 4 + 3)
      mesh.normals().computeNormals()
      extrusion.setMesh(mesh, core.MeshType.Render)
      document.objects().addExtrusion(extrusion, null)
      mesh.delete()
      extrusion.delete()
    }
  })
}

/** Polylines, circles and free-form curves in turn. */
function curveFile() {
  return modelFile('curves', (core, document) => {
    const objects = document.objects()
    for (let index = 0; index < 3000; index++) {
      const points = Array.from({ length: 12 }, (_, point) => [index * 10, point * 100, (point % 3) * 50])
      // The remainder picks the kind, so 3,000 rounds give 1,000 of each.
      if (index % 3 === 0) objects.addPolyline(points, null)
      else if (index % 3 === 1) objects.addCircle(new core.Circle([index * 10, 0, 0], 40), null)
      else objects.addCurve(core.NurbsCurve.create(false, 3, points), null)
    }
  })
}

const drawing = join(practiceModels, 'lamp_drawing.3dm')

/** Texts and dimensions can't be made here, so those of a drawing are copied. */
function annotationFile() {
  return modelFile(
    'annotations',
    (core, document) => {
      const objects = core.File3dm.fromByteArray(readFileSync(drawing)).objects()
      for (let copy = 0; copy < 50; copy++) {
        for (let index = 0; index < objects.count; index++) {
          const object = objects.get(index)
          // Everything else in the drawing is left out, so that the rate counts annotations alone.
          if (object.geometry().objectType === core.ObjectType.Annotation)
            document.objects().add(object.geometry(), object.attributes())
        }
      }
    },
    drawing,
  )
}

async function timeDecode(bytes: Uint8Array, displayQuality: string): Promise<number> {
  const started = performance.now()
  await decodeFile(bytes, { displayQuality })
  return performance.now() - started
}

async function medianDecode(
  bytes: Uint8Array,
  displayQuality: string,
  rounds = repetitions,
): Promise<number> {
  const times: number[] = []
  // Each decode is awaited before the next starts; overlapping ones would lengthen each other's
  // times.
  for (let round = 0; round < rounds; round++) times.push(await timeDecode(bytes, displayQuality))
  return median(times)
}

/** Every kind of object by itself, decoded in Node.js: the same program and core as in the page, without the browser. */
export async function measureObjects(): Promise<Record<string, string>> {
  const figures: Record<string, string> = { 'measured in': `Node.js ${process.version}, not in the browser` }

  const panel = (await freeFormFile({ width: 4000, length: 6000, height: 400 })).bytes
  // Must stay ahead of the median below, or it would no longer be the first decode here.
  const first = await timeDecode(panel, 'high')
  const next = await medianDecode(panel, 'high', 5 * repetitions)
  figures['free-form panel of 4 × 6 m, "high"'] = `${ms(next)}, the first one ${ms(first)}`

  // Functions rather than files, so that each file is built only when its turn comes.
  const files: [string, () => ReturnType<typeof modelFile>][] = [
    ['mesh', () => facadeFile({ panels: 5000, layers: 10 })],
    ['polysurface with saved meshes', () => boxFile(true)],
    ['polysurface without saved meshes', () => boxFile(false)],
    ['extrusion', extrusionFile],
    ['curve', curveFile],
  ]
  // The annotations need the drawing on disk; without it their row is missing and the others still
  // appear.
  if (existsSync(drawing)) files.push(['annotation', annotationFile])
  for (const [kind, makeFile] of files) {
    const { bytes } = await makeFile()
    // This untimed decode gives the object count and also warms up the program for the timed ones.
    const { length } = (await decodeFile(bytes)).objects
    // Objects per millisecond, times 1000: 3,000 objects in a median of 150 ms make 20,000 per
    // second.
    const perSecond = (length * 1000) / (await medianDecode(bytes, 'balanced'))
    // A second series of decodes, so the share does not come from the same runs as the rate.
    const outside = await shareOutsideCore(() => medianDecode(bytes, 'balanced'))
    figures[kind] =
      `${Math.round(perSecond).toLocaleString('en')} per second, ${Math.round(outside * 100)} % of the time outside the reading core`
  }
  return figures
}
