/*
 * Feeds hand-made boxes to the scene bounds and checks what is framed, what is clipped and how far
 * a typed length may go. The records go straight into the session, and visibility and units are
 * answered by small functions, so each expected number follows from the boxes alone. Bounds of the
 * model count all that has a place, while visible bounds also ask whether an object is shown. What
 * is left of a cut is remembered for as long as the plane object is the same one.
 */
import { Box3, Group, PerspectiveCamera, Plane, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createSceneBounds } from './scene_bounds.ts'

/**
 * A flat square from x to x + size. With size 0 it is a single point, which three.js does not
 * regard as an empty box, so it still counts as having a place.
 */
const record = (x: number, size: number) => ({
  object: new Group(),
  box: new Box3(new Vector3(x, 0, 0), new Vector3(x + size, size, 0)),
})
const stray = record(1e6, 0)
const houses = [record(0, 100), record(200, 100)]
const sheetOfLines = Array.from({ length: 60 }, (_, index) => record(index * 100, 100))
const bolts = [0, 20, 40, 60].map((x) => record(x, 10))

/**
 * Squares that touch: row(0, 30, 10) reaches from 0 to 300.
 */
const row = (x: number, size: number, length: number) =>
  Array.from({ length }, (_, index) => record(x + index * size, size))

/**
 * The common parent makes the parts one thing when strays are counted, so six of them do not
 * exceed the limit of three.
 */
function inOneBlock(parts: ReturnType<typeof row>) {
  new Group().add(...parts.map(({ object }) => object))
  return parts
}

function inOneGroup(parts: ReturnType<typeof row>) {
  // The same without a parent: the last group id stands for the whole, so all parts must carry the
  // same one.
  for (const { object } of parts) object.userData = { attributes: { groupIds: [7] } }
  return parts
}

// Each row gives the records and the largest x that is framed. With a point at 1e6 the reach is a
// tenth of the diagonal, about 100,000; the drawing of 6,000 fits into it and the point is left
// out. With the point at 50,000 the reach is only about 5,000, less than the drawing, so both
// stay. A single panel of 3,000 does not outnumber a single bolt, so it must fit into a tenth of
// the reach: at 60,000 that is about 630, and the bolt stays in the picture.
test.each([
  ['a drawing without the point far away', [stray, ...sheetOfLines], 6000],
  ['houses without the small thing far away', [record(1e6, 10), ...houses], 300],
  ['a line beside a ball', [record(0, 30), record(100, 390)], 490],
  ['everything where most of it would stay large enough', [record(50_000, 0), ...sheetOfLines], 50_000],
  ['the ground, though only few things are on it', [...houses, stray, record(0, 1e6)], 1e6],
  ['both of two places with as much in each', [...houses, record(1e6, 90), record(1e6, 100)], 1_000_100],
  ['both of two places with two points in each', [0, 10, 1e6, 1e6 + 10].map((x) => record(x, 0)), 1e6 + 10],
  ['two houses without two small things far away', [record(1e6, 1), record(1e6 + 5, 1), ...houses], 300],
  [
    'one panel without two points that lie far apart',
    [record(1e9, 0), record(1e9 + 5000, 0), record(0, 3000)],
    3000,
  ],
  [
    'a panel as well as small things far apart',
    [0, 1500, 3000, 4500].map((x) => record(x, 10)).concat(record(60_000, 3000)),
    63_000,
  ],
  ['houses without a bolt of six parts far away', [...inOneBlock(row(1e6, 2, 6)), ...houses], 300],
  ['houses without a group of six parts far away', [...inOneGroup(row(1e6, 2, 6)), ...houses], 300],
  [
    'a house in one block without a bolt far away',
    [...inOneBlock(row(1e6, 1, 6)), ...inOneBlock(row(0, 30, 10))],
    300,
  ],
  [
    'a house in one block as well as a few bolts far from it',
    [...bolts, ...inOneBlock(row(1e6, 30, 10))],
    1_000_300,
  ],
  [
    'a house as well as a drawing in one group beside it',
    [...row(0, 10, 30), ...inOneGroup(row(10_000, 10, 20))],
    10_200,
  ],
  ['a façade without the panel that was copied aside', [record(200_000, 3000), ...row(0, 1500, 10)], 15_000],
  ['a house without its drawing where both would be dots', [...row(0, 50, 60), record(200_000, 1200)], 3000],
  ['a drawing as well as the house that it shows', [...row(0, 50, 60), record(40_000, 1200)], 41_200],
  ['a house with its garage in one block', inOneBlock([...row(0, 30, 10), ...row(10_000, 10, 4)]), 10_040],
  [
    'the same beside its trees',
    [...row(0, 5, 4), ...inOneBlock([...row(0, 30, 10), ...row(10_000, 10, 4)])],
    10_040,
  ],
  ['a panel as well as a few bolts far from it', [...bolts, record(60_000, 3000)], 63_000],
  ['one panel without the small things far away', [record(1e9, 1), record(1e9, 0), record(0, 3000)], 3000],
  ['a panel as well as a bolt far from it', [record(0, 20), record(60_000, 3000)], 63_000],
  ['two panels, however far apart', [record(0, 3000), record(1e9, 3000)], 1e9 + 3000],
  ['two points', [record(0, 0), record(1000, 0)], 1000],
  ['houses without what lies far away and farther still', [stray, record(20_000, 1), ...houses], 300],
])('what is framed: %s', (_name, records, width) => {
  const { app } = createRecordingApp()
  Object.assign(app.opened, { isVisibleInModel: () => true })
  app.session.opened.objectRecords = records as never
  const { updateSceneBounds, currentVisibleBounds, boundsToClip } = createSceneBounds(app)
  expect(currentVisibleBounds().max.x).toBe(width)
  // The model's bounds do not ask for visibility. As everything is visible here, both ways must
  // come to the same width.
  updateSceneBounds()
  expect(app.session.display.modelBounds.max.x).toBe(width)
  // Who looks at the point sees it.
  const seen = boundsToClip(new PerspectiveCamera())
  // A perspective camera gets the drawn bounds, which still hold the strays. An orthographic one
  // would get the framed box only.
  for (const { box } of records) expect(seen.containsBox(box)).toBe(true)
})

test('what is hidden changes nothing: neither a ground, nor points as far away as one that is left out', () => {
  const { app } = createRecordingApp()
  // The copies share the group of the first point, so all four are hidden together. If they
  // counted, they would be more than the three strays allowed, and the ground would be too large
  // for anything to be left out.
  const hidden = [record(0, 1e6), stray, { ...stray }, { ...stray }, { ...stray }]
  const far = record(1e6, 0)
  Object.assign(app.opened, {
    isVisibleInModel: (object: Group) => !hidden.some((one) => one.object === object),
  })
  app.session.opened.objectRecords = [...hidden, far, ...houses] as never
  expect(createSceneBounds(app).currentVisibleBounds().max.x).toBe(300)
})

test('after a cut a view shows what is left, and everything when nothing is', () => {
  const { app } = createRecordingApp()
  Object.assign(app.opened, { isVisibleInModel: () => true })
  const [tower, street] = [record(0, 100), record(100, 5000)]
  app.session.opened.objectRecords = [tower, street] as never
  const { sectionCutObjects, sectionClippingPlanes } = app.session.display
  sectionCutObjects.add(tower.object).add(street.object)
  // Only the identity of the plane matters here, as boxKeptBySection is replaced below and does
  // not look at it.
  sectionClippingPlanes[0] = new Plane()
  const left = new Box3(new Vector3(), new Vector3(100, 20, 0))
  app.display.boxKeptBySection = (object) => (object === tower.object ? left : new Box3())
  const { currentVisibleBounds } = createSceneBounds(app)
  expect(currentVisibleBounds()).toEqual(left)
  // A new plane object makes the remembered box invalid. With the old one the answer would still
  // be the rest of the tower.
  sectionClippingPlanes[0] = new Plane()
  app.display.boxKeptBySection = () => new Box3()
  expect(currentVisibleBounds().max.x).toBe(5100)
})

// The longest length is nine times the framed diagonal, rounded up to two digits. For the façade
// that is 6,708 * 9 = 60,374, so 61,000. With a stray the diagonal of everything drawn, a little
// over 1,000,000, is larger and becomes 1,100,000. The shortest is 0.1 mm or a thousandth of the
// longest, whichever is less: 0.000026 for the tiny thing.
test.each([
  ['several times the size of a façade', [record(0, 3000), record(3000, 3000)], 1, 0.1, 61_000],
  [
    'no more where it stands in survey coordinates',
    [record(4e9, 3000), record(4e9 + 3000, 3000)],
    1,
    0.1,
    61_000,
  ],
  ['in millimetres for a model of metres', [record(0, 3), record(3, 3)], 1000, 0.1, 61_000],
  [
    'as little where only the user knows that these are metres',
    [record(0, 3), record(3, 3)],
    null,
    0.0001,
    61,
  ],
  ['back from where something strayed to', [stray, ...houses], 1, 0.1, 1_100_000],
  ['a part of a tiny thing', [record(0, 0.002)], 1, 0.000026, 0.026],
])('how far things may be moved by a typed number: %s', (_name, records, millimeters, min, max) => {
  const { app } = createRecordingApp()
  // Nothing is visible, and the range must be the same as if all were: hidden objects count for
  // it.
  Object.assign(app.opened, { isVisibleInModel: () => false, millimetersPerModelUnit: () => millimeters })
  app.session.opened.objectRecords = records as never
  const range = createSceneBounds(app).lengthRange('移动距离', { isMove: true })
  expect(range.max).toBeCloseTo(max, 9)
  expect(range.min).toBeCloseTo(min, 9)
})

// Without isMove the distance to the stray is not considered. The houses have a diagonal of about
// 316, and 316 * 9 = 2,846 is rounded up to 2,900.
test('a text may be no higher because something strayed far away', () => {
  const { app } = createRecordingApp()
  Object.assign(app.opened, { millimetersPerModelUnit: () => 1 })
  app.session.opened.objectRecords = [stray, ...houses] as never
  expect(createSceneBounds(app).lengthRange('文字高度').max).toBe(2900)
})
