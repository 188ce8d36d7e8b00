/*
 * Turns models from a local folder into scenes whose known sizes come from the geometry itself.
 * Each file is read into straight edges and triangles. The edges give the sizes, by their own
 * lengths and by what squareToNext finds between them, and the triangles tell whether something
 * hides a point. Coordinates stay in the units of the file; just the values are converted to
 * millimetres.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { RhinoModule } from 'rhino3dm/rhino3dm.module.js'
import { Box3, Line3, Ray, Triangle, Vector3 } from 'three'
import { practiceModels, readingCore } from '../../tests/support/fixtures.ts'
import type { ShownPoint } from './cameras.ts'
import { between, clearAmong, squareToNext } from './drawings.ts'
import type { Scene } from './scenes.ts'

interface Solid {
  readonly edges: readonly Line3[]
  readonly triangles: readonly Triangle[]
}

/** Solids that people made in practice, where they are at hand. */
export async function practiceSolids(): Promise<Record<string, Scene>> {
  // Without the folder there are no scenes, and the spread in the list of scenes adds nothing.
  if (!existsSync(practiceModels)) return {}
  const names = ['city_solids', 'house_volumes']
  const scenes = await Promise.all(names.map((name) => solidsOf(join(practiceModels, `${name}.3dm`))))
  return Object.fromEntries(scenes.map((scene, index) => [`practice: ${names[index]}`, scene]))
}

async function solidsOf(path: string): Promise<Scene> {
  const solids = await readSolids(path)
  const edges = solids.flatMap((solid) => solid.edges)
  const corners = edges.flatMap(({ start, end }) => [start, end])
  const extent = new Box3().setFromPoints(corners).getSize(new Vector3()).length()
  // A millionth of the model's diagonal, so that the tolerance grows with the model: 0.0005 for
  // one of 500.
  const samePlace = extent / 1e6
  const sizes = solids.flatMap((solid) => [
    ...solid.edges.map(({ start, end }) => between('edge', start, end)),
    ...solid.edges.flatMap((edge) => squareToNext(edge, solid.edges, samePlace)),
  ])
  return {
    file: async () => ({ path }),
    unit: extent / 15,
    side: 'top',
    // Both are in metres.
    sizes: sizes.map((size) => ({ ...size, value: size.value * 1000 })),
    isClear: clearAmong(
      corners,
      edges,
      samePlace,
      isSeenBefore(
        solids.flatMap(({ triangles }) => triangles),
        samePlace,
      ),
    ),
  }
}

async function readSolids(path: string): Promise<Solid[]> {
  const core = await readingCore()
  const document = core.File3dm.fromByteArray(new Uint8Array(readFileSync(path)))
  const [objects, layers] = [document.objects(), document.layers()]
  const solids = Array.from({ length: objects.count }, (_, index) => objects.get(index)).flatMap((object) => {
    const [geometry, { visible, layerIndex }] = [object.geometry(), object.attributes()]
    const layer = layers.get(layerIndex)
    if (!(visible && layer.visible)) return []
    // Extrusions have to become breps first, as the edges are read from those. Curves, texts and
    // other geometry are dropped below.
    const brep = geometry instanceof core.Extrusion ? geometry.toBrep(true) : geometry
    if (!(brep instanceof core.Brep)) return []
    const [edges, faces] = [brep.edges(), brep.faces()]
    return {
      // What is locked can't be measured, but hides what is behind it.
      edges: Array.from({ length: layer.locked ? 0 : edges.count }, (_, index) => edges.get(index)).flatMap(
        (edge) => {
          const ends = [edge.pointAtStart, edge.pointAtEnd].map((end) => new Vector3(...(end as number[])))
          // The distance between the ends is the length of straight edges only, so curved ones
          // give no size.
          return edge.isLinear(1e-6) ? [new Line3(...ends)] : []
        },
      ),
      // An extrusion keeps the mesh of all its faces itself.
      triangles: trianglesOf(
        geometry instanceof core.Extrusion ? geometry.getMesh(core.MeshType.Any) : null,
      ).concat(
        Array.from({ length: faces.count }, (_, index) => faces.get(index)).flatMap((face) =>
          trianglesOf(face.getMesh(core.MeshType.Any)),
        ),
      ),
    }
  })
  // Memory of the WebAssembly module isn't freed by garbage collection. This has to come last: by
  // now the points are copied into vectors that don't need the document.
  document.delete()
  return solids
}

/** Null for a face that was saved without its mesh. */
function trianglesOf(mesh: InstanceType<RhinoModule['Mesh']> | null): Triangle[] {
  if (!mesh) return []
  const [vertices, faces] = [mesh.vertices(), mesh.faces()]
  const corner = (index: number) =>
    new Vector3(...(vertices.get(index) as unknown as [number, number, number]))
  // Mesh faces have four indices, and triangles repeat the last one: 0, 1, 2, 2 gives a triangle
  // 0, 1, 2 and an empty one 0, 2, 2, which the filter drops.
  return Array.from({ length: faces.count }, (_, index) => faces.get(index).map(corner)).flatMap(
    ([a, b, c, d]) =>
      [new Triangle(a, b, c), new Triangle(a, c, d)].filter((triangle) => triangle.getArea() > 0),
  )
}

/**
 * Tells whether a triangle lies between the eye and a point. The vector for hits is shared by all
 * calls, as each hit is written before it is read.
 */
const isSeenBefore = (triangles: readonly Triangle[], samePlace: number) => {
  const hit = new Vector3()
  return (point: Vector3, { from }: ShownPoint): boolean => {
    const eye = new Vector3(...from)
    const ray = new Ray(eye, point.clone().sub(eye).normalize())
    // Stops a little short of the point, by a ten-thousandth of the model's diagonal. Otherwise
    // the faces that meet at the point would count as hiding it.
    const reach = eye.distanceTo(point) - 100 * samePlace
    // Triangles count from both sides, whichever way they face.
    return !triangles.some(
      ({ a, b, c }) => ray.intersectTriangle(a, b, c, false, hit) && hit.distanceTo(eye) < reach,
    )
  }
}
