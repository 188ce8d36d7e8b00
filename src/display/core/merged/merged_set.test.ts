import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import {
  BackSide,
  Box3,
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  FrontSide,
  Group,
  Line,
  LineBasicMaterial,
  LineLoop,
  type Material,
  Matrix4,
  Mesh,
  MeshPhysicalMaterial,
  MeshStandardMaterial,
  type Object3D,
  PerspectiveCamera,
  Plane,
  Points,
  SkinnedMesh,
  Vector3,
} from 'three'
import { describe, expect, test } from 'vitest'
import { mergeGeometries } from './merge_geometry.ts'
import { type Drawable, mergedObjects, singleObjects } from './merged_objects.ts'
import { createMergedSet } from './merged_set.ts'

/**
 * Shared by default, because the key holds the id of the material: two panels with materials of
 * their own would not merge.
 */
const paint = new MeshStandardMaterial()

/**
 * A box of 24 vertices and 36 indices, with a geometry of its own. Merging reads `matrixWorld`,
 * not `position`, so the matrix has to be brought up to date here.
 */
function panel(x = 0, material = paint): Mesh {
  const mesh = new Mesh(new BoxGeometry(1, 2, 3), material)
  mesh.position.x = x
  mesh.updateMatrixWorld()
  return mesh
}

describe('what can be merged', () => {
  // `traitsOf` gives null for what is drawn by itself, which becomes undefined here.
  const keyOf = (object: Object3D) => mergedObjects.traitsOf(object as Drawable)?.key

  // Most refusals come from `mergeStyleOf`, the ones about vertices from an empty layout. The scan
  // has 6 × 121 × 121 = 87,846 vertices, above the limit of 65,000. The skinned surface fails
  // because its type name is not among the primitives.
  test.each<[string, boolean, () => Object3D]>([
    ['a surface', true, () => panel()],
    ['a curve', true, () => new Line(new BoxGeometry(), new LineBasicMaterial())],
    ['points', true, () => new Points(new BoxGeometry())],
    ['a surface with a child', false, () => panel().add(panel())],
    ['a surface of several materials', false, () => new Mesh(new BoxGeometry(), [paint, paint])],
    ['glass', true, () => panel(0, new MeshStandardMaterial({ transparent: true }))],
    ['glass that bends the light', false, () => panel(0, new MeshPhysicalMaterial({ transmission: 1 }))],
    ['a skinned surface', false, () => new SkinnedMesh(new BoxGeometry(), paint)],
    ['a surface without vertices', false, () => new Mesh(new BufferGeometry(), paint)],
    ['a scan of a whole building', false, () => new Mesh(new BoxGeometry(1, 1, 1, 120, 120, 120), paint)],
    [
      'something prepared for each of its draws',
      false,
      () => Object.assign(panel(), { onBeforeRender: () => {} }),
    ],
  ])('%s: %s', (_, expected, make) => {
    expect(keyOf(make()) !== undefined).toBe(expected)
  })

  test('only what would look the same together', () => {
    const colored = panel()
    // 24 entries match the vertices of the box. With another count the layout would be empty, and
    // the panel would have no key instead of a different one.
    colored.geometry.setAttribute('color', new BufferAttribute(new Float32Array(24 * 3), 3))
    const others = [
      panel(0, new MeshStandardMaterial()),
      colored,
      Object.assign(panel(), { renderOrder: 3 }),
      Object.assign(panel(), { castShadow: true }),
      new Points(new BoxGeometry(), paint),
    ]
    const keys = [panel(), ...others].map(keyOf)
    // All six keys have to differ from one another, not only from that of the plain panel.
    expect(new Set(keys).size).toBe(keys.length)
    // The place is no part of the key: objects are merged wherever they stand.
    expect(keyOf(panel(5))).toBe(keys[0])
  })
})

describe('the merged geometry', () => {
  /** Corners of every triangle or line in the world, in drawing order. */
  function drawnPoints({ geometry }: { geometry: BufferGeometry }, world: Matrix4): string[] {
    const position = geometry.getAttribute('position')
    // Follows the index list, so the order of corners counts as well as their places. Values are
    // rounded to thousandths, and adding 0 turns −0 into 0, so that tiny errors around zero do not
    // make equal corners differ.
    return Array.from(geometry.index!.array, (vertex) =>
      new Vector3()
        .fromBufferAttribute(position, vertex)
        .applyMatrix4(world)
        .toArray()
        .map((value) => (Math.round(value * 1000) / 1000 + 0).toFixed(3))
        .join(),
    )
  }

  test.each([
    ['far from the origin too', []],
    ['also beside one that was left there', [panel(0)]],
  ])('holds every object where it stands, %s', (_, left) => {
    // Near 1e7 single precision has steps of 1, so the half units of the box corners would be lost
    // if the merged positions did not count from an origin close by.
    const panels = [panel(1e7), panel(1e7 + 4)]
    panels[1]!.rotation.set(0.3, 1, 0)
    panels[1]!.updateMatrixWorld()
    const { geometry, origin } = mergeGeometries([...left, ...panels])
    // Merged positions are already turned and scaled. Only the shift by the origin is missing.
    const merged = drawnPoints({ geometry }, new Matrix4().setPosition(origin))
    const expected = panels.flatMap((mesh) => drawnPoints(mesh, mesh.matrixWorld))
    // Objects keep their order in the index list, so the two far panels are the last 72 entries.
    // The one left at 0 comes first and is not compared.
    expect(merged.slice(-expected.length)).toEqual(expected)
  })

  test('shows a mirrored object from the same side as before', () => {
    const mirrored = panel()
    mirrored.scale.x = -1
    mirrored.updateMatrixWorld()
    const { geometry, origin } = mergeGeometries([mirrored])
    const [a, b, c] = drawnPoints({ geometry }, new Matrix4().setPosition(origin)).map(
      (point) => new Vector3(...point.split(',').map(Number)),
    ) as [Vector3, Vector3, Vector3]
    // Points along the front of the first triangle. Mirroring the corners alone would leave this
    // at +X; it is the swap of the second and third index, made for a negative determinant, that
    // turns it. `sub` changes b and c in place but leaves a as it is.
    const facing = b.sub(a).cross(c.sub(a))
    // The first side of the box looked toward +X and now looks toward −X.
    expect(facing.x).toBeLessThan(0)
    // Normals go through the normal matrix on their own path, so they are checked apart from the
    // order of the corners.
    expect(geometry.getAttribute('normal').getX(0)).toBe(-1)
  })

  test('strips become single lines, closed ones with their last line', () => {
    const corners = new BufferGeometry().setAttribute(
      'position',
      new BufferAttribute(new Float32Array([0, 0, 0, 1, 0, 0, 1, 1, 0]), 3),
    )
    const indexOf = (line: Drawable) => [...mergeGeometries([line]).geometry.index!.array]
    // Three points give 2 × (3 − 1) = 4 indices, with the inner point named twice. The loop adds a
    // pair whose second index wraps around: (2 + 1) % 3 = 0.
    expect(indexOf(new Line(corners))).toEqual([0, 1, 1, 2])
    expect(indexOf(new LineLoop(corners))).toEqual([0, 1, 1, 2, 2, 0])
  })
})

describe('a set of merged objects', () => {
  // One complete listing: a source that is not in it counts as hidden or gone. The result is a
  // copy of the children, so it can still be compared after later rounds have changed the group.
  function round(set: ReturnType<typeof createMergedSet<Drawable, never>>, sources: readonly Drawable[]) {
    const { add, end } = set.listAll()
    for (const source of sources) {
      source.updateMatrixWorld()
      add(source)
    }
    end()
    return [...set.group.children]
  }
  const newSet = () => createMergedSet(mergedObjects) as ReturnType<typeof createMergedSet<Drawable, never>>

  /** Keeps what it was sent, as a graphics card does. */
  function createCard() {
    // Values as they were last sent, by attribute. They may differ from the array in memory, which
    // is what makes a forgotten version or stretch visible.
    const sent = new WeakMap<object, { values: number[]; version: number }>()
    const watched = new WeakSet<BufferGeometry>()
    /** As the graphics card gets it: a changed list only in the stretches that are named. */
    function send(attribute: BufferAttribute): number[] {
      const { array, updateRanges, version } = attribute
      // An attribute seen for the first time is copied whole, whatever stretches it names. Later
      // on, nothing is read from the array unless the version has risen.
      const known = sent.get(attribute) ?? { values: [...array], version }
      if (version > known.version) {
        if (updateRanges.length === 0) known.values = [...array]
        for (const { start, count } of updateRanges)
          for (let at = start; at < start + count; at++) known.values[at] = array[at]!
      }
      // Called after the values were copied, since the callback may let go of the array. From then
      // on only the copy can be relied on, which is why the corners are read from what this
      // returns.
      if (version > known.version || !sent.has(attribute)) attribute.onUploadCallback()
      attribute.clearUpdateRanges()
      sent.set(attribute, { ...known, version })
      return known.values
    }
    /** It loses what a geometry still has when that is disposed. */
    function watch(geometry: BufferGeometry) {
      // Drawn corners are read many times from the same geometry, and one listener for it is
      // enough.
      if (watched.has(geometry)) return
      watched.add(geometry)
      // Runs after the listener that `geometryOf` added when it built the geometry. That one
      // empties `attributes` while other geometries still use the buffers, so here only those are
      // forgotten that nobody shares.
      geometry.addEventListener('dispose', () => {
        for (const attribute of [geometry.index, ...Object.values(geometry.attributes)])
          if (attribute) sent.delete(attribute)
      })
    }
    function cornersDrawn(set: ReturnType<typeof newSet>) {
      const corners: string[] = []
      for (const drawable of set.group.children as Mesh[]) {
        if (!drawable.visible) continue
        drawable.updateMatrixWorld()
        const { id } = drawable.material as Material
        const { index, attributes } = drawable.geometry
        watch(drawable.geometry)
        const vertices = send(index!)
        const points = send(attributes['position'] as BufferAttribute)
        // One corner stands for each triangle: its first.
        for (let at = 0; at < vertices.length; at += 3) {
          // A triangle that names the same vertex twice has no area and draws nothing, so it must
          // not count as shown.
          if (vertices[at] === vertices[at + 1]) continue
          const corner = new Vector3().fromArray(points, 3 * vertices[at]!)
          corner.applyMatrix4(drawable.matrixWorld).multiplyScalar(100).round()
          corners.push(`${id} ${corner.toArray()}`)
        }
      }
      // The order depends on what was merged when. Sorting leaves only what is drawn and in which
      // material.
      return corners.sort()
    }
    return { cornersDrawn }
  }

  test('is rebuilt only where something changed', () => {
    const set = newSet()
    const green = new MeshStandardMaterial()
    const panels = [panel(0), panel(2), panel(4, green), panel(6, green)]
    const first = round(set, panels)
    expect(first).toHaveLength(2)
    expect(round(set, panels)).toEqual(first)

    panels[0]!.position.z = 5
    const moved = round(set, panels)
    // Only the drawable of `paint` is built again; the green one is the same object as before.
    expect(moved.filter((drawable) => first.includes(drawable))).toHaveLength(1)

    panels[3]!.material = paint
    const recolored = round(set, panels)
    expect(recolored).toHaveLength(2)
    // The panel leaves one drawable and joins the other, so neither can stay.
    expect(recolored.some((drawable) => moved.includes(drawable))).toBe(false)

    panels[1]!.geometry.getAttribute('position').needsUpdate = true
    // `needsUpdate` raises the version of the attribute. That alone makes the merged copy of its
    // vertices outdated, though the geometry is the same object.
    expect(round(set, panels).filter((drawable) => recolored.includes(drawable))).toHaveLength(1)
  })

  // The last value tells whether the drawable outlives the change. A move or turn that all share
  // keeps it; a scaling does not, even when shared, nor does a change that differs between the
  // panels.
  test.each<[string, (panel: Mesh, number: number) => void, boolean]>([
    ['moved', ({ position }) => position.set(position.x + 3, 1, 2), true],
    ['turned', (panel) => panel.applyMatrix4(new Matrix4().makeRotationZ(1)), true],
    ['scaled', (panel) => panel.applyMatrix4(new Matrix4().makeScale(2, 2, 2)), false],
    ['moved apart', ({ position }, number) => position.set(0, 0, 9 * number), false],
    ['moved but for one', ({ position }, number) => number > 0 && position.setZ(4), false],
  ])('objects that were all %s stand where they should', (_, change, staysMerged) => {
    const set = newSet()
    const panels = [panel(0), panel(2), panel(4)]
    // The second argument measures vertex by vertex. Boxes around turned boxes would come out too
    // large and could not be compared.
    const boxes = () => set.group.children.map((drawable) => new Box3().setFromObject(drawable, true))
    const isInPlace = (merged: Box3) => {
      const wanted = panels.reduce((box, panel) => box.expandByObject(panel, true), new Box3())
      return merged.min.distanceTo(wanted.min) + merged.max.distanceTo(wanted.max) < 1e-5
    }
    const [merged] = round(set, panels)
    for (const [number, panel] of panels.entries()) {
      change(panel, number)
      panel.updateMatrixWorld()
    }
    const [after] = round(set, panels)
    expect(after === merged).toBe(staysMerged)
    expect(boxes().map(isInPlace)).toEqual([true])
    // Only the positions are put back. A turn or a scaling stays, so for those panels this is one
    // more change and not a return to the start.
    for (const [number, panel] of panels.entries()) panel.position.set(2 * number, 0, 0)
    round(set, panels)
    expect(boxes().map(isInPlace)).toEqual([true])
  })

  test('objects that are all painted anew keep what was merged of them', () => {
    const set = newSet()
    const [green, red] = [new MeshStandardMaterial(), new MeshStandardMaterial()]
    const panels = [panel(0), panel(2), panel(4, green), panel(6, green)]
    for (const mesh of panels) mesh.geometry = new BoxGeometry(1, 2, 3, 20, 20, 20)
    const merged = round(set, panels)
    for (const mesh of panels) mesh.material = red
    // The drawables take over the new material through `changeMaterial`. They stay two, although
    // all four panels now have the same key.
    expect(round(set, panels)).toEqual(merged)
    expect(merged.map((drawable) => (drawable as Mesh).material)).toEqual([red, red])

    // One of them alone moves over to those that look as it does.
    panels[0]!.material = green
    const materials = round(set, panels).map((drawable) => (drawable as Mesh).material)
    // Both former drawables are red; the panel that left the first of them makes the third.
    expect(materials).toHaveLength(3)
    expect(new Set(materials)).toEqual(new Set([red, green]))

    for (const mesh of panels) mesh.material = new MeshStandardMaterial({ transparent: true })
    // Each panel now has a see-through material of its own. `changeMaterial` refuses those in any
    // case, because see-through parts have to be sorted.
    expect(round(set, panels).some((drawable) => merged.includes(drawable))).toBe(false)
  })

  test('objects that are all reshaped stay together, and each goes back where it was merged', () => {
    const set = newSet()
    const panels = Array.from({ length: 400 }, (_, number) => panel(2 * number))
    const shapes = panels.map(({ geometry }) => geometry)
    const reshape = (meshes: readonly Mesh[]) => {
      for (const mesh of meshes) mesh.geometry = new BoxGeometry(3, 2, 1)
      return round(set, panels)
    }
    const [merged] = round(set, panels)
    // The other 399 stay in the drawable they had, and the reshaped one gets its own.
    expect(reshape([panels[7]!])).toHaveLength(2)
    panels[7]!.geometry = shapes[7]!
    // It is the very geometry that was merged before, not an equal one, so its old place in the
    // drawable fits again.
    expect(round(set, panels)).toEqual([merged])

    const reshaped = reshape(panels)
    expect(reshaped).toHaveLength(1)
    expect(reshaped).not.toEqual([merged])
  })

  test('those that came in turns are merged together once all are reshaped', () => {
    const set = newSet()
    const panels = Array.from({ length: 400 }, (_, number) => panel(2 * number))
    round(set, panels.slice(0, 200))
    // The newcomers are merged among themselves; the first 200 are not built again for their sake.
    expect(round(set, panels)).toHaveLength(2)
    for (const mesh of panels) mesh.geometry = new BoxGeometry(3, 2, 1)
    expect(round(set, panels)).toHaveLength(1)
  })

  test('objects that were selected one after the other are merged again', () => {
    const set = newSet()
    const selected = new MeshStandardMaterial()
    const panels = Array.from({ length: 30 }, (_, number) => panel(2 * number))
    for (const mesh of panels) {
      mesh.material = selected
      expect(round(set, panels).length).toBeLessThan(4)
      // No round runs in between, so the next one sees a panel let go and another selected at
      // once.
      mesh.material = paint
    }
    expect(round(set, panels)).toHaveLength(1)
  })

  test('a see-through object by itself is drawn in two turns, the sides that face away first, and cut like its material', () => {
    const glass = new MeshStandardMaterial({ transparent: true, side: DoubleSide })
    const source = panel(0, glass)
    const traits = mergedObjects.traitsOf(source)!
    // Merged without a set, so the part is put together by hand, with the traits that a set would
    // have asked for.
    const { drawable } = singleObjects.merge([{ source, traits, matrixWorld: source.matrixWorld }])
    const { geometry, material } = drawable as Mesh
    expect(
      geometry.groups.map(({ materialIndex }) => (material as Material[])[materialIndex!]!.side),
    ).toEqual([BackSide, FrontSide])
    glass.clippingPlanes = [new Plane()]
    const nobody = undefined as never
    const [side] = material as Material[]
    // The planes are set after merging, so the materials of the two sides have to fetch them right
    // before each draw. The fifth argument is the material being drawn; the others are undefined,
    // so the handler cannot depend on them.
    drawable.onBeforeRender(nobody, nobody, nobody, nobody, side!, nobody)
    expect(side!.clippingPlanes).toBe(glass.clippingPlanes)
  })

  test('among many, a see-through object looks the same whether others are merged with it or not', () => {
    const glass = new MeshStandardMaterial({ transparent: true, side: DoubleSide })
    const turns = [[panel(0, glass)], [panel(0, glass), panel(2, glass)]].map((panes) => {
      const [merged] = round(newSet(), panes) as [Mesh]
      const camera = new PerspectiveCamera()
      merged.onBeforeRender(...([null, null, camera] as unknown as Parameters<Mesh['onBeforeRender']>))
      // Otherwise the library draws it twice.
      const isDrawnOnce = glass.forceSinglePass && merged.material === glass
      // The flag is set on the model's own material and only for the draw. If it were not put
      // back, other objects with that material would be drawn differently.
      merged.onAfterRender(...([] as unknown as Parameters<Mesh['onAfterRender']>))
      return isDrawnOnce
    })
    expect(turns).toEqual([true, true])
    expect(glass.forceSinglePass).toBe(false)
  })

  test('draws see-through objects from back to front, from wherever they are seen', () => {
    const glass = new MeshStandardMaterial({ transparent: true })
    const panes = [0, 10, 20].map((x) => panel(x, glass))
    const [merged] = round(newSet(), panes) as [Mesh]
    merged.updateMatrixWorld()
    const drawnFrom = (x: number) => {
      const camera = new PerspectiveCamera()
      camera.position.x = x
      camera.lookAt(10, 0, 0)
      // `lookAt` changes the rotation only; without this the world matrix would still hold the old
      // direction.
      camera.updateMatrixWorld()
      merged.onBeforeRender(...([null, null, camera] as unknown as Parameters<Mesh['onBeforeRender']>))
      const { index, attributes } = merged.geometry
      const places = Array.from(
        index!.array,
        (vertex) => attributes['position']!.getX(vertex) + merged.matrixWorld.elements[12]!,
      )
      // A set keeps the order in which values first came, so this lists the panes as they are
      // drawn. Corners lie half a unit from the middle of their pane: 9.5 and 10.5 both become 10.
      return [...new Set(places.map((place) => Math.round(place / 10) * 10))]
    }
    expect(drawnFrom(100)).toEqual([0, 10, 20])
    expect(drawnFrom(-100)).toEqual([20, 10, 0])
  })

  test('what was hidden is there again without being merged anew, unless it changed meanwhile', () => {
    const set = newSet()
    const green = new MeshStandardMaterial()
    const panels = [panel(0), panel(2), panel(4, green)]
    // A parent marks the panels as still part of the model. In the test of what is gone they have
    // none, and there the drawable is disposed of instead of kept hidden.
    new Group().add(...panels)
    const shown = () => set.group.children.filter(({ visible }) => visible)
    const all = round(set, panels)
    round(set, panels.slice(2))
    expect(shown()).toEqual([all[1]])
    round(set, panels)
    expect(shown()).toEqual(all)

    round(set, panels.slice(2))
    round(set, panels.slice(1))
    const [rest] = shown().filter((drawable) => drawable !== all[1]) as [Mesh]
    // 24 vertices are one panel. The hidden drawable of both has 48 and would bring back the panel
    // that is still hidden.
    expect(rest.geometry.getAttribute('position').count).toBe(24)
  })

  test('one that was merged with hidden ones comes back alone, and they later as they look then', () => {
    const set = newSet()
    const [red, ghost] = [new MeshStandardMaterial(), new MeshStandardMaterial()]
    const panels = [panel(0), panel(2)] as const
    new Group().add(...panels)
    const shownMaterials = (sources: readonly Mesh[]) =>
      round(set, sources).flatMap((drawable) => (drawable.visible ? (drawable as Mesh).material : []))
    round(set, panels)
    round(set, [])
    panels[0].material = red
    panels[1].material = ghost
    expect(shownMaterials(panels.slice(0, 1))).toEqual([red])
    panels[1].material = paint
    // The second panel was a ghost only while it was hidden, so that material must not turn up.
    expect(new Set(shownMaterials(panels))).toEqual(new Set([red, paint]))
  })

  test('what was hidden while it was selected stays so when another one is selected', () => {
    const set = newSet()
    const marked = new MeshStandardMaterial()
    const panels = [panel(0, marked), panel(2), panel(4)] as const
    new Group().add(...panels)
    round(set, panels)
    round(set, panels.slice(1))
    panels[1].material = marked
    // Unlike `listAll`, this names only what changed: sources that are not added keep their state,
    // here one hidden and one shown.
    const { add, end } = set.changeList()
    add(panels[1])
    end()
    const shown = (set.group.children as Mesh[]).filter(({ visible }) => visible)
    // Two drawables of one panel each. The hidden panel has the same material as the newly marked
    // one and must not come back with it.
    expect(shown.map(({ geometry }) => geometry.getAttribute('position').count)).toEqual([24, 24])
  })

  test('a round that was not ended is gone with a new list, and counts in the next change', () => {
    const set = newSet()
    const panels = [panel(0), panel(2, new MeshStandardMaterial())] as const
    new Group().add(...panels)
    const all = round(set, panels)
    const visible = () => set.group.children.filter((drawable) => drawable.visible)
    set.changeList().takeBack(panels[0])
    // The full list replaces the removal that was left open, so both still show.
    expect([round(set, panels), visible()]).toEqual([all, all])
    set.changeList().takeBack(panels[0])
    set.changeList().end()
    // The second `changeList` goes on with the open removal, and its `end` carries it out.
    expect(visible()).toEqual([all[1]])
  })

  test('what is hidden stays so when a finger drags it along with what shows', () => {
    const set = newSet()
    const green = new MeshStandardMaterial()
    const panels = [panel(0), panel(2, green), panel(4, green)]
    const block = new Group().add(...panels)
    round(set, panels)
    const shown = () => set.group.children.filter(({ visible }) => visible)
    round(set, panels.slice(0, 1))
    const [merged] = shown()
    // The second panel is hidden and shares its drawable with the third, which is not dragged.
    // Following must neither show that drawable nor disturb the first.
    set.follow(panels.slice(0, 2), block.matrixWorld)
    expect(shown()).toEqual([merged])
  })

  test('draws what a new set would, whatever was painted, moved, reshaped, hidden and shown before', () => {
    const { cornersDrawn } = createCard()
    const materials = [paint, new MeshStandardMaterial(), new MeshStandardMaterial()] as const
    const panels = Array.from({ length: 700 }, (_, number) => panel(2 * number, materials[number % 2]))
    // Both shapes are made once and kept, so a panel can return to a geometry that was merged
    // before.
    const shapes = panels.map(({ geometry }) => [geometry, geometry.clone().scale(2, 1, 1)] as const)
    new Group().add(...panels)
    const set = newSet()
    let seed = 7
    const random = (below: number) => {
      // Starting from a fixed seed, each run takes the same steps, and a failure can be repeated.
      // The products stay far below 2^53 and are exact; the first is 7 × 16807 = 117,649.
      seed = (seed * 16807) % 2147483647
      return seed % below
    }
    const first = round(set, panels)
    let shown = panels
    for (let step = 0; step < 90; step++) {
      // A stretch of neighbours. It starts at 599 at the latest, so at least 101 panels are left
      // to take from and it is not empty. Every fifth step may take up to 600 of them, the others
      // up to 30.
      const some = panels.slice(random(600)).slice(0, 1 + random(step % 5 === 4 ? 600 : 30))
      const change = random(5)
      if (change === 0) for (const mesh of some) mesh.material = materials[random(3)]!
      if (change === 1) for (const mesh of some) mesh.position.z = [0, 1, 3e9][random(3)]!
      // Counted from all panels, so those hidden by an earlier step come back unless they are
      // taken again.
      if (change === 2) shown = panels.filter((mesh) => !some.includes(mesh))
      if (change === 3) for (const mesh of panels) mesh.material = materials[panels.indexOf(mesh) % 2]!
      if (change === 4) {
        const shape = random(2)
        for (const mesh of some) mesh.geometry = shapes[panels.indexOf(mesh)]![shape]!
      }
      round(set, shown)
      const anew = newSet()
      round(anew, shown)
      // A set without a past serves as the measure: however the first one got here, it has to draw
      // the same corners in the same materials.
      expect(cornersDrawn(set)).toEqual(cornersDrawn(anew))
      // One in three is left alive, so buffers that sets may share are given up by some while
      // others still hold them.
      if (step % 3 > 0) anew.dispose()
    }
    for (const [number, mesh] of panels.entries()) {
      mesh.material = materials[number % 2]!
      mesh.position.z = 0
      mesh.geometry = shapes[number]![0]
    }
    // Back at the start, ninety steps must not have left the panels scattered over many small
    // drawables.
    expect(round(set, panels).length).toBeLessThan(20)
    expect(first).toHaveLength(2)
  })

  test('of a model that lies in two places far apart, all is drawn where it stands, also when it is brought together', () => {
    const { cornersDrawn } = createCard()
    const set = newSet()
    // Even panels stand near 0, odd ones near 3e9, where single precision has steps of 256. No
    // single origin would do for both.
    const panels = Array.from({ length: 400 }, (_, number) => panel(2 * number + (number % 2) * 3e9))
    const cornersOf = ({ geometry, matrixWorld }: Mesh) =>
      [...geometry.index!.array].flatMap((vertex, at) => {
        const corner = new Vector3().fromBufferAttribute(geometry.attributes['position']!, vertex)
        corner.applyMatrix4(matrixWorld).multiplyScalar(100).round()
        // Written in the same form as by `cornersDrawn`, but taken from the sources themselves, so
        // the merging code has no part in what is expected.
        return at % 3 === 0 ? `${paint.id} ${corner.toArray()}` : []
      })
    expect(round(set, panels)).toHaveLength(2)
    expect(cornersDrawn(set)).toEqual(panels.flatMap(cornersOf).sort())

    for (const [number, mesh] of panels.entries()) mesh.position.x = 2 * number
    expect(round(set, panels)).toHaveLength(2)
    expect(cornersDrawn(set)).toEqual(panels.flatMap(cornersOf).sort())
  })

  test('copies draw from the buffers of the originals, until either changes or goes', () => {
    const { cornersDrawn } = createCard()
    const [originals, copies] = [newSet(), newSet()]
    const panels = Array.from({ length: 400 }, (_, number) => panel(2 * number))
    const buffersOf = (set: typeof copies) => {
      const { index, attributes } = (set.group.children[0] as Mesh).geometry
      return [index, attributes['position']]
    }
    round(originals, panels)
    const drawn = cornersDrawn(originals)
    round(copies, panels)
    expect(buffersOf(copies)).toEqual(buffersOf(originals))
    // The same object and not just an equal one: index list and vertex data are held once for both
    // sets.
    expect(buffersOf(copies)[0]).toBe(buffersOf(originals)[0])

    panels[100]!.material = new MeshStandardMaterial()
    // Only the copies are told of the change. They need an index list of their own from here on,
    // or the panel would vanish from the originals too; the positions can still be shared.
    round(copies, panels)
    const changed = cornersDrawn(copies)
    expect(changed).not.toEqual(drawn)
    expect(cornersDrawn(originals)).toEqual(drawn)
    expect(buffersOf(copies)[1]).toBe(buffersOf(originals)[1])

    originals.dispose()
    // Disposing the originals must leave on the card what the copies still draw from.
    expect(cornersDrawn(copies)).toEqual(changed)
    panels[100]!.material = paint
    round(copies, panels)
    expect(cornersDrawn(copies)).toEqual(drawn)
  })

  test('one of many that is selected and let go costs the others nothing', () => {
    const set = newSet()
    const panels = Array.from({ length: 400 }, (_, number) => panel(2 * number))
    const [merged] = round(set, panels)
    panels[100]!.material = new MeshStandardMaterial()
    expect(round(set, panels)[0]).toBe(merged)
    panels[100]!.material = paint
    expect(round(set, panels)).toEqual([merged])
  })

  test('leaves nothing behind of what is gone', () => {
    const set = newSet()
    const built = new Set<BufferGeometry>()
    const watch = (drawables: readonly Object3D[]) => {
      for (const drawable of drawables) {
        const { geometry } = drawable as Mesh
        // Drawables that are kept return in later rounds; without this a geometry would get a
        // second listener.
        if (built.has(geometry)) continue
        built.add(geometry)
        geometry.addEventListener('dispose', () => built.delete(geometry))
      }
    }
    const panels = [panel(0), panel(2, new MeshStandardMaterial())]
    watch(round(set, panels))
    watch(round(set, panels.slice(1)))
    // The first panel has no parent and is missing from the list, so its geometry is disposed of,
    // not hidden.
    expect(built.size).toBe(1)
    set.dispose()
    expect(built.size).toBe(0)
    expect(set.group.children).toEqual([])
  })

  test('leaves nothing behind where there was no room to merge', () => {
    const set = newSet()
    const panels = [panel(0), panel(2, new MeshStandardMaterial())] as const
    round(set, panels)
    panels[0].geometry = new BoxGeometry()
    // Makes the merge fail while it reads the indices, after the round has already begun to change
    // the set.
    Object.defineProperty(panels[0].geometry.index, 'array', { value: null })
    panels[1].material = paint
    expect(() => round(set, panels)).toThrow()
    set.dispose()
    expect(set.group.children).toEqual([])
    // A set can be filled again after it was disposed, even if the round before that failed.
    expect(round(set, panels.slice(1))).toHaveLength(1)
  })

  test('lets go of the model when it is disposed', async () => {
    const set = newSet()
    // In a function of its own, so that no variable of the test holds on to the panels or their
    // group.
    const drawOnce = () => {
      const panels = [panel(0), panel(2)]
      const model = new Group().add(...panels)
      round(set, panels)
      set.dispose()
      return new WeakRef(model)
    }
    const model = drawOnce()
    // What a weak reference was made for stays alive until the running job ends, so the collection
    // has to wait for a later one.
    await new Promise((resolve) => setTimeout(resolve))
    setFlagsFromString('--expose-gc')
    // The flag has no effect on a context that exists already, so `gc` is taken from a new one.
    runInNewContext('gc')()
    expect(model.deref()).toBeUndefined()
  })
})
