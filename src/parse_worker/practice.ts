import { packList } from '../base/model/packed_records.ts'
import { gatherGeometryBuffers } from './core/transfer.ts'
import { decodeObjects } from './decode_driver.ts'
import type { ReadingCore } from './reading/core_types.ts'

const rounds = 24
const panelsPerRound = 96

/** What the core needs at once for a piece of a large file, in vertices of 12 bytes. */
const roomInVertices = Math.floor((12 * 1048576) / 12)

/**
 * Decodes a small document of its own again and again, one round a step. The browser compiles code for speed only when it
 * has run for a while, and the first seconds of a real file would pay for that. The file is still on its way meanwhile.
 */
export function* practise(core: ReadingCore): Iterator<void> {
  makeRoom(core)
  yield
  const archive = writePracticeDocument(core)
  for (let round = 0; round < rounds; round++) {
    yield
    decodeObjects(
      core,
      { buffer: archive.slice().buffer },
      {
        displayQuality: 'performance',
        warn() {},
        emitObjectChunk(records) {
          gatherGeometryBuffers(records.map(({ geometry }) => geometry))
          packList(records)
        },
        emitDocument() {},
      },
    )
  }
}

/** Memory that the core has once had is there when it next needs some; getting it takes as long as reading a thousand panels. */
// biome-ignore lint/suspicious/noExplicitAny: the types of the core cover what reads a file
function makeRoom(core: any) {
  const mesh = new core.Mesh()
  const vertices = mesh.vertices()
  vertices.setCount(roomInVertices)
  vertices.delete()
  mesh.delete()
}

/** What façades are made of: panels as meshes and as solids with their meshes, with names and user strings. */
// biome-ignore lint/suspicious/noExplicitAny: the types of the core cover what reads a file
function writePracticeDocument(core: any): Uint8Array<ArrayBuffer> {
  const mesh = new core.Mesh()
  const vertices = mesh.vertices()
  vertices.add(0, 0, 0)
  vertices.add(1200, 0, 0)
  vertices.add(1200, 0, 3000)
  vertices.add(0, 0, 3000)
  mesh.faces().addQuadFace(0, 1, 2, 3)
  mesh.normals().computeNormals()

  const solid = core.Brep.createFromBox(new core.Box(new core.BoundingBox([0, 0, 0], [1200, 40, 3000])))
  const solidFaces = solid.faces()
  for (let index = 0; index < solidFaces.count; index++) {
    solidFaces.get(index).setMesh(mesh, core.MeshType.Render)
  }

  const document = new core.File3dm()
  document.layers().addLayer('1', { r: 90, g: 140, b: 200, a: 255 })
  const objects = document.objects()
  const attributes = new core.ObjectAttributes()
  attributes.layerIndex = 0
  for (let panel = 0; panel < panelsPerRound; panel++) {
    attributes.name = `GB-${panel}`
    attributes.setUserString('GB', attributes.name)
    objects.addMesh(mesh, attributes)
    if (panel % 8 === 0) objects.addBrep(solid, attributes)
  }
  const archive = new Uint8Array(document.toByteArray())
  for (const wrapper of [attributes, solid, mesh, document]) wrapper.delete()
  return archive
}
