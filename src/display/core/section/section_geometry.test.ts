/*
 * Checks with small numbers how a stored section state turns into clipping planes, how two corners
 * span a rectangle, and how far a drawn frame moves to meet what it covers. The plane cases go
 * through keptHeights, which normalizes a state, builds its planes and returns the sample heights
 * they all keep.
 */
import { Box3, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { worldXYWorkplane } from '../workplane_geometry.ts'
import {
  normalizeSectionState,
  rectangleFromCorners,
  sectionClipPlanes,
  sectionDrawPlane,
  wayToDrawnOver,
} from './section_geometry.ts'

/** The heights, out of these, that remain of a model cut at 10 with the plane's normal upwards. */
function keptHeights(state: object, millimetersPerUnit = 1): number[] {
  // The normal has length 2: if it were not brought to unit length, a slab 100 deep would end near
  // 210 instead of 110.
  const planes = sectionClipPlanes(
    new Vector3(0, 0, 10),
    new Vector3(0, 0, 2),
    normalizeSectionState(state),
    millimetersPerUnit,
    1e-3,
  )
  return [-200, 0, 9, 11, 109, 111, 300].filter((height) =>
    planes.every((plane) => plane.distanceToPoint(new Vector3(5, 5, height)) >= 0),
  )
}

// A depth of 1000 at 10 millimetres per unit is 100 units, so that slab, too, ends just below 110.
test.each<[string, object, kept: number[], millimetersPerUnit?: number]>([
  ['a plane', {}, [11, 109, 111, 300]],
  ['a flipped plane', { flipped: true }, [-200, 0, 9]],
  ['a slab', { customDepth: true, depthMillimeters: 100 }, [11, 109]],
  ['a flipped slab', { customDepth: true, depthMillimeters: 100, flipped: true }, [0, 9]],
  ['a slab in a model in centimetres', { customDepth: true, depthMillimeters: 1000 }, [11, 109], 10],
  ['a slab without depth', { customDepth: true, depthMillimeters: 0 }, [11, 109, 111, 300]],
])('what %s keeps', (_, state, kept, millimetersPerUnit) => {
  expect(keptHeights(state, millimetersPerUnit)).toEqual(kept)
})

test('unusable fields of a stored state get sound values', () => {
  expect(
    normalizeSectionState({
      label: '  ',
      scope: 'LAYER',
      layerIndex: 'x',
      selectedKeys: [1, '1', '2'],
      depthMillimeters: -5,
    }),
  ).toMatchObject({
    label: '剖切面',
    scope: 'layer',
    layerIndex: null,
    selectedKeys: ['1', '2'],
    depthMillimeters: 0,
  })
})

test('two corners give a rectangle in the upright plane of the front view, unless a side is too short', () => {
  const plane = sectionDrawPlane('vertical-x', [0, 7, 0], worldXYWorkplane())
  expect(rectangleFromCorners(plane, [10, 7, 40], [0, 7, 20], 5)).toEqual({
    center: new Vector3(5, 7, 30),
    width: 10,
    height: 20,
  })
  // The sides are 3 and 20 here, and 3 is less than 5.
  expect(rectangleFromCorners(plane, [10, 7, 40], [7, 7, 20], 5)).toBeNull()
})

const boxOf = ([from, to]: readonly [number, number], y = 0, width = 20) =>
  new Box3(new Vector3(from, y, 0), new Vector3(to, y + width, 20))
/**
 * It starts at y 30 and the frame ends at 25, so it is not drawn over, yet a plane that meets it
 * cuts something.
 */
const sideWall = boxOf([-9, 69], 30)

// The way is the target's middle minus the frame's x of 9: -35 gives -44. The post covers about
// 5.1 of the frame against 15.8, less than half, so the façade wins.
test.each([
  ['beside a house goes into the middle of it', [boxOf([-50, -20]), boxOf([-50, -49]), sideWall], -44],
  ['between the walls of a house stays', [boxOf([-50, -49]), boxOf([40, 41]), sideWall], 0],
  [
    'between a façade and what stands behind it goes into the façade',
    [boxOf([-50, -49]), boxOf([40, 42])],
    32,
  ],
  ['between a façade and a post before it goes there, too', [boxOf([-50, -48]), boxOf([40, 41], 9, 1)], -58],
  ['beside both goes there', [boxOf([-90, -89]), boxOf([-50, -48])], -58],
  ['over nothing stays', [sideWall], 0],
  [
    'between surfaces without thickness, where it would cut nothing, stays',
    [boxOf([-50, -50]), boxOf([40, 40 + 1e-13])],
    0,
  ],
])('a frame %s', (_, boxes, way) => {
  const frame = new Box3(new Vector3(9, 5, 5), new Vector3(9, 25, 10))
  expect(wayToDrawnOver(boxes, frame, new Vector3(1, 0, 0))).toBe(way)
})
