/*
 * Checks that cloneTree gives a copy its own place in space and its own identity while heavy parts
 * stay shared. The tests build small trees, copy them, then change one side and look at the other.
 * They also cover left-out children, lights with a target, and objects that keep their matrix by
 * hand.
 */
import {
  BufferAttribute,
  BufferGeometry,
  Group,
  Line,
  Mesh,
  MeshBasicMaterial,
  Points,
  SpotLight,
} from 'three'
import { expect, test } from 'vitest'
import { cloneTree } from './clone_tree.ts'

test('a copy shares geometry, material and stored records, but has its own list of them', () => {
  const positions = new BufferAttribute(new Float32Array(3), 3)
  const mesh = new Mesh(new BufferGeometry(), new MeshBasicMaterial())
  mesh.userData = { tavikScaledAnnotationPosition: positions }
  mesh.position.set(1, 2, 3)
  const overlay = new Group()
  const group = new Group().add(mesh, overlay)

  const copy = cloneTree(group, { excludeChild: (child) => child === overlay })
  expect(copy.children).toHaveLength(1)
  const [meshCopy] = copy.children as [Mesh]
  expect(meshCopy.position.toArray()).toEqual([1, 2, 3])
  expect(meshCopy.geometry).toBe(mesh.geometry)
  expect(meshCopy.material).toBe(mesh.material)
  // The same attribute object must arrive: a trip through JSON would leave a plain object in its
  // place.
  expect(meshCopy.userData.tavikScaledAnnotationPosition).toBe(positions)
  meshCopy.userData.mark = true
  expect(mesh.userData).toEqual({ tavikScaledAnnotationPosition: positions })
})

test('a copied light aims at its own copy of the target', () => {
  const light = new SpotLight()
  light.add(light.target)
  const copy = cloneTree(new Group().add(light)).children[0] as SpotLight
  // The target is a child of the light, so its copy is made with the other children and then set
  // as the new target.
  expect(copy.target).toBe(copy.children[0])
  expect(copy.target).not.toBe(light.target)
})

test.each([
  ['mesh', () => new Mesh()],
  ['line', () => new Line()],
  ['points', () => new Points()],
  ['group', () => new Group()],
])('the copy of a %s that keeps its matrix has all that the library gives it', (_, make) => {
  const source = make()
  source.name = 'GB-1'
  source.position.set(1, 2, 3)
  source.rotation.set(0, 0, 1)
  source.renderOrder = 5
  // Without this the matrix would still be the identity, and comparing it with the copy's would
  // prove little.
  source.updateMatrix()
  source.matrixAutoUpdate = false

  const copy = cloneTree(source)
  expect(copy).toBeInstanceOf(source.constructor)
  for (const [field, value] of Object.entries(source)) {
    const copied = (copy as object as Record<string, unknown>)[field]
    // Fields with objects are compared by type only, since some are shared and others copied.
    if (typeof value === 'object') expect([field, typeof copied]).toEqual([field, 'object'])
    else if (field !== 'uuid') expect([field, copied]).toEqual([field, value])
  }
  expect(copy.matrix).toEqual(source.matrix)
  expect(copy.position.toArray()).toEqual([1, 2, 3])
  copy.rotation.z = 2
  // A turn by 2 about z gives a quaternion with z = sin(2 / 2), so the copy's rotation must drive
  // its own quaternion.
  expect(copy.quaternion.z).toBeCloseTo(Math.sin(1))
  // Four objects with an id and a uuid each make eight distinct values.
  expect(
    new Set([source, copy, cloneTree(copy), copy.clone()].flatMap(({ id, uuid }) => [id, uuid])).size,
  ).toBe(8)
  expect(copy.uuid).toBe(copy.uuid)
})

test('a copy stays where it is when its original moves, and the other way round', () => {
  const original = cloneTree(Object.assign(new Group().add(new Mesh()), { matrixAutoUpdate: false }))
  const copy = cloneTree(original)
  // Matrices are stored by columns, so element 12 is the shift along x.
  const placeOf = ({ matrix, matrixWorld }: Group) => [matrix.elements[12], matrixWorld.elements[12]]
  copy.position.x = 3
  copy.updateMatrix()
  copy.updateMatrixWorld(true)
  expect([original, copy].map(placeOf)).toEqual([
    [0, 0],
    [3, 3],
  ])
  // Written straight into the matrix; with matrixAutoUpdate off, the update below doesn't rebuild
  // it from the position.
  original.matrix.makeTranslation(5, 0, 0)
  original.updateMatrixWorld(true)
  expect([original, copy, copy.children[0] as Group].map(placeOf)).toEqual([
    [5, 5],
    [3, 3],
    [0, 3],
  ])
})
