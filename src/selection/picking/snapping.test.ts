/*
 * Puts a few three.js objects before a pointer and checks which place, curve or mesh the selection
 * answers with. Most tests build their objects, hand them to `createSceneApp`, let `pointerAt`
 * make a pointer from x and z, and ask `app.selection`. The eye looks along y from the negative
 * side, so a smaller y is nearer, and one unit shows as about one pixel. An app remembers things
 * between pointers, such as a held corner, so tests of a sequence keep one app while `snapIn`
 * builds a new one for each question. The joint test puts in perspective cameras of its own.
 */
import {
  BoxGeometry,
  BufferGeometry,
  CylinderGeometry,
  DoubleSide,
  Line,
  LineSegments,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  PerspectiveCamera,
  Plane,
  Points,
  Ray,
  Sprite,
  Vector3,
} from 'three'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { lockedMode } from '../../../tests/support/decoded_records.ts'
import { createSceneApp } from '../../../tests/support/scene_app.ts'
import type { NoToolPoint } from '../records.ts'
import { createBoundsTrees } from './bounds_trees.ts'

// The ray tests of lines and points come with the bounds trees.
createBoundsTrees().scheduleBoundsTreeBuild(new Mesh())

/**
 * Centred on the origin: with the default size the faces lie at plus and minus 100, and the one
 * toward the eye at y = -100.
 */
const box = (size = 200) => new Mesh(new BoxGeometry(size, size, size), new MeshBasicMaterial())
function line(...points: [number, number, number][]): Line {
  const drawn = new Line(new BufferGeometry().setFromPoints(points.map((point) => new Vector3(...point))))
  // Set on the object itself, so that a test can overwrite it: the dimension line below starts as
  // a curve, too.
  drawn.userData['objectType'] = 'Curve'
  return drawn
}

/**
 * Builds an app for each call, so no corner held by an earlier call can change the answer. The
 * result is flat, the type and then x, y and z rounded to hundredths, or null where nothing is
 * found.
 */
function snapIn(objects: Object3D[], x: number, z: number, pointerType = 'touch') {
  const { app, pointerAt } = createSceneApp(...objects)
  const { type, point } = app.selection.evaluateSnap(pointerAt(x, z, pointerType))
  return type ? [type, ...point!.map((value) => Math.round(value * 100) / 100)] : null
}

describe('what a pointer snaps to', () => {
  // Each row gives the objects, x and z of the finger, and the expected answer. At 90, 90 the
  // corner of the box is about 14 away and wins; at 92, 20 it is 80 away, so the edge at 8 wins;
  // at 10, 20 both are too far and the face is left. The thin plate ends at z = 2, so a finger at
  // z = 5 has nothing below its middle, and the edge must be found from beside it.
  test.each([
    ['the front corner of a box, not the one behind it', [box()], 90, 90, ['vertex', 100, -100, 100]],
    ['the front edge of a box, far from its corners', [box()], 92, 20, ['curve-nearest', 100, -100, 20]],
    [
      'the edge of a thin plate just beside the finger',
      [new Mesh(new BoxGeometry(200, 200, 4), new MeshBasicMaterial())],
      0,
      5,
      ['curve-nearest', 0, -100, 2],
    ],
    ['a point on the face, far from its edges', [box()], 10, 20, ['surface-intersection', 10, -100, 20]],
    ['the end of a curve', [line([0, 0, 0], [90, 0, 0], [90, 0, 90])], 5, 3, ['endpoint', 0, 0, 0]],
    ['its corner', [line([0, 0, 0], [90, 0, 0], [90, 0, 90])], 85, 5, ['vertex', 90, 0, 0]],
    ['the curve itself', [line([0, 0, 0], [200, 0, 0])], 100, 12, ['curve-nearest', 100, 0, 0]],
    [
      'the end below the finger, among the many lines of a drawing',
      [
        ...Array.from({ length: 30 }, (_, i) => line([5, -5, 5], [90, -5, 5 + i])),
        line([0, 0, 0], [0, 0, -90]),
      ],
      0,
      0,
      ['endpoint', 0, 0, 0],
    ],
    [
      'every end of loose segments',
      [new LineSegments(line([0, 0, 0], [50, 0, 0], [60, 0, 60], [150, 0, 60]).geometry)],
      52,
      3,
      ['endpoint', 50, 0, 0],
    ],
    [
      'a point object',
      [new Points(line([30, 7, 30], [99, 0, 0]).geometry)],
      35,
      30,
      ['point-object', 30, 7, 30],
    ],
    ['nothing beside the model', [box()], 150, 150, null],
    ['no label: it has no place of its own', [scaled(new Sprite(), 100)], 0, 0, null],
  ])('%s', (_case, objects, x, z, expected) => {
    expect(snapIn(objects as Object3D[], x as number, z as number)).toEqual(expected)
  })

  test('the nearest point of a fine curve or its end, but none of the many points that it is drawn with', () => {
    // A quarter circle of radius 100 in 180 steps of half a degree, each less than one unit long:
    // wherever the finger is near the arc, a drawn point is near, too.
    const arc = Array.from({ length: 181 }, (_, i): [number, number, number] => {
      const angle = (i * Math.PI) / 360
      return [100 * Math.cos(angle), 0, 100 * Math.sin(angle)]
    })
    // The arc itself passes about 3 from the finger and its end about 13, and still the end wins.
    expect(snapIn([line(...arc)], 96, 12)).toEqual(['endpoint', 100, 0, 0])
    expect(snapIn([line(...arc)], 80, 80)![0]).toBe('curve-nearest')
  })

  test('a round or long edge, and none of the steps that it is drawn with', () => {
    // The axis of a cylinder is y, so the eye sees the round end. Its 36 sides span 10 degrees
    // each, while the finger goes round in steps of about 5.7 degrees, just inside the rim: it
    // comes down near the drawn corners as well as between them.
    const drum = new Mesh(new CylinderGeometry(100, 100, 50, 36), new MeshBasicMaterial())
    for (let angle = 0; angle < 6; angle += 0.1) {
      expect(snapIn([drum], 97 * Math.cos(angle), 97 * Math.sin(angle))![0]).toBe('curve-nearest')
    }
    const divided = new Mesh(new BoxGeometry(200, 200, 200, 1, 1, 20), new MeshBasicMaterial())
    divided.rotation.x = Math.PI / 2
    for (const z of [5, 15, 60]) expect(snapIn([divided], 97, z)).toEqual(['curve-nearest', 100, -100, z])
    // The real corner still counts: it is about 15 from this finger, but 40 from the one at z =
    // 60.
    expect(snapIn([divided], 97, 85)).toEqual(['vertex', 100, -100, 100])
  })

  test('the start of a line that can be closed, also inside a wall, but not instead of a nearer corner', () => {
    const { app, pointerAt } = createSceneApp(box())
    // Inside the box, 170 behind its front face. The finger at 75, 60 is about 11 from it and gets
    // it although it is hidden; at 95, 95 it is 35 away and the corner only 7; at 10, 10 it is out
    // of reach and the face is taken.
    const startToClose = () => new Vector3(70, 0, 70)
    Object.assign(app.session.shell, { runningTool: { mode: 'any', startToClose } })
    const pointAt = (x: number, z: number) =>
      app.selection.evaluateSnap(pointerAt(x, z), 'commit').point!.map(Math.round)
    expect(pointAt(75, 60)).toEqual([70, 0, 70])
    expect(pointAt(95, 95)).toEqual([100, -100, 100])
    expect(pointAt(10, 10)).toEqual([10, -100, 10])
  })

  test('the nearer corner, with the finger on the joint between two panels and a wall behind it', () => {
    // The panels leave a gap from x = -10 to 10, so a finger at x = 4 has only the wall below its
    // middle. The corner of the right panel is about 8 away, that of the left one about 15.
    const [left, right, wall] = [box(100), box(100), box(600)]
    left.position.x = -60
    right.position.x = 60
    wall.position.y = 400
    expect(snapIn([left, right, wall], 4, 45)).toEqual(['vertex', 10, -50, 50])
    expect(snapIn([left, right, wall], -4, 45)).toEqual(['vertex', -10, -50, 50])
  })

  test('of corners that lie close together that of the panel below the finger', () => {
    const [left, right] = [box(100), box(100)]
    left.position.x = -51
    right.position.set(51, 0, 4)
    // The finger is on the right panel, whose corner is 6.1 away; that of the left one is nearer,
    // at 3.6. As 3.6 + `aimPx` (8) is not less than 6.1, the left corner is only a rival, and the
    // panel below the finger wins.
    expect(snapIn([left, right], 2, 48)).toEqual(['vertex', 1, -50, 54])
    // Now the right panel's own corner is 22 away, more than 3.6 + 8. A finger can tell the two
    // apart, so the nearer one, of the other panel, is meant.
    right.position.z = 20
    expect(snapIn([left, right], 2, 48)).toEqual(['vertex', -1, -50, 50])
  })

  describe('of a panel that leans toward the eye', () => {
    const panel = (tilt = 0.2) => {
      const mesh = new Mesh(new BoxGeometry(200, 40, 200), new MeshBasicMaterial({ side: DoubleSide }))
      mesh.rotation.x = tilt
      return mesh
    }
    // Two corners of the same short edge, turned by 0.2 about x. The finger at 97, -93 is about 3
    // from the back one and 9.5 from the front one, so distance alone would choose the back one:
    // only the test of sight brings the front one forward.
    const front = ['vertex', 100, 0.27, -101.98]
    const back = ['vertex', 100, 39.47, -94.03]
    const glass = new Mesh(
      new BoxGeometry(400, 2, 400),
      new MeshBasicMaterial({ transparent: true, opacity: 0.3 }),
    )
    glass.position.y = -300
    // Its front face lies at y = -700 and its own edges are more than 100 from the finger, so the
    // answer is a point on that face.
    const wall = box(400)
    wall.position.y = -500

    test.each([
      ['the corner that shows, not the one behind it', [panel()], 'shaded', front],
      ['also the one behind it where surfaces are not drawn', [panel()], 'wireframe', back],
      ['and where one sees through them', [panel()], 'transparent', back],
      ['its corner through glass', [glass, panel()], 'shaded', front],
      ['nothing of it through a wall', [wall, panel()], 'shaded', ['surface-intersection', 97, -700, -93]],
    ] as const)('%s', (_case, objects, displayMode, expected) => {
      const { app, pointerAt } = createSceneApp(...objects)
      app.session.shell.displaySettings.displayMode = displayMode
      const { type, point } = app.selection.evaluateSnap(pointerAt(97, -93))
      expect([type, ...point!.map((value) => Math.round(value * 100) / 100)]).toEqual(expected)
    })

    // The corners show about 1.7 apart, less than `unseenPx`, and the back one is about 1 nearer
    // to the finger. Both can be seen, so here it is not sight that decides, and the front one,
    // with negative y, must still win.
    test('the front one of two corners that show less than two pixels apart', () => {
      const turned = panel(-0.03)
      turned.rotation.z = 0.03
      const { app, pointerAt } = createSceneApp(turned)
      expect(app.selection.evaluateSnap(pointerAt(85, -99)).point![1]).toBeLessThan(0)
    })
  })

  test('the ends of the shown part of a curve', () => {
    const part = line([0, 0, 0], [100, 0, 0], [200, 0, 0])
    // Draws two points from the second one on, that is from x = 100 to 200. The point at 100 is a
    // mere corner of the whole line, but an end of what is shown.
    part.geometry.setDrawRange(1, 2)
    expect(snapIn([part], 104, 2)).toEqual(['endpoint', 100, 0, 0])
  })
})

/**
 * Must stay a function declaration: the table above calls it while the tests are being collected,
 * before this place is reached, and a `const` would not be set yet.
 */
function scaled<T extends Object3D>(object: T, factor: number): T {
  object.scale.setScalar(factor)
  return object
}

describe('from one pointer to the next', () => {
  // The order counts. The preview at 33 keeps the corner at 0, though the other end is only 2
  // away. The commit at 2 then takes that corner, and the next commit at 33 is free to go to 35.
  test('a previewed corner is held, a corner that was taken is not', () => {
    const { app, pointerAt } = createSceneApp(line([0, 0, 0], [35, 0, 0]))
    const snapAt = (x: number, phase: 'preview' | 'commit') =>
      app.selection.evaluateSnap(pointerAt(x, 0), phase).point
    expect(snapAt(2, 'preview')).toEqual([0, 0, 0])
    expect(snapAt(33, 'preview')).toEqual([0, 0, 0])
    expect(snapAt(2, 'commit')).toEqual([0, 0, 0])
    expect(snapAt(33, 'commit')).toEqual([35, 0, 0])
  })

  test('a held corner counts where it is now: after a zoom it may be far away', () => {
    const { app, camera, pointerAt } = createSceneApp(line([20, 0, 0], [35, 0, 0]))
    app.selection.evaluateSnap(pointerAt(20, 0))
    camera.zoom = 10
    // three.js applies a new zoom only with this call. The pointer stays 20 from the middle of the
    // screen while the held corner moves to about 200, and the other end to about 350.
    camera.updateProjectionMatrix()
    expect(app.selection.evaluateSnap(pointerAt(20, 0)).ok).toBe(false)
  })

  test('a face point is never held', () => {
    const { app, pointerAt } = createSceneApp(box())
    app.selection.evaluateSnap(pointerAt(0, 0, 'mouse'))
    expect(app.selection.evaluateSnap(pointerAt(10, 0, 'mouse')).point?.[0]).toBeCloseTo(10)
  })

  test('an object is found where an edit has put it', () => {
    const part = box()
    const { app, pointerAt } = createSceneApp(part)
    expect(app.selection.meshHitAt(pointerAt(0, 0))?.object).toBe(part)
    part.position.x = 500
    // Goes with the move: the place at 0, 0 has been asked about before, and the second answer
    // must not be the first one again.
    app.session.display.nonEdgeRenderRevision++
    expect(app.selection.meshHitAt(pointerAt(0, 0))).toBeNull()
  })
})

test('the joint between two panels and the width of one, from wherever one looks and a little beside the corners', () => {
  const material = new MeshBasicMaterial({ side: DoubleSide })
  // The panels span -1250 to -50 and 50 to 1250, so the joint is 100 wide and each panel 1200.
  const panels = [-650, 650].map((x) => {
    const panel = new Mesh(new BoxGeometry(1200, 50, 3000), material)
    panel.position.x = x
    return panel
  })
  const { app } = createSceneApp(...panels)
  const foot = new Vector3(0, 0, -1500)
  // Collects the two widths from 18 views, six angles at three heights. Equal results fall
  // together, so a single wrong corner in any view leaves a second entry and fails the test.
  const measured = new Set<string>()
  for (const angle of [-0.7, -0.4, -0.1, 0.2, 0.5, 0.8]) {
    for (const height of [-800, 600, 3000]) {
      const camera = new PerspectiveCamera(45, 0.5, 10, 1e5)
      camera.position.set(7000 * Math.sin(angle), -7000 * Math.cos(angle), height - 1500)
      camera.up.set(0, 0, 1)
      camera.lookAt(foot)
      // The camera belongs to no scene that would do this, and projecting needs its matrices after
      // the move.
      camera.updateMatrixWorld()
      Object.assign(app.session.views, { activeCamera: camera, orbitControls: { target: foot } })
      // Projects the bottom corner at x on the front side and puts the finger 3 pixels beside and
      // 3 above it, over the panel. `inwards` is the way to the panel's middle on the screen: -1
      // for its right corners, 1 for its left one.
      const cornerAt = (x: number, inwards: number) => {
        const { x: clientX, y: clientY } = app.views.projectToLayerPixels([x, -25, -1500])!
        const pointer = {
          clientX: clientX + 3 * inwards,
          clientY: clientY - 3,
          pointerId: 1,
          pointerType: 'touch',
        }
        return new Vector3(...app.selection.evaluateSnap(pointer, 'commit').point!)
      }
      const [left, right, end] = [cornerAt(-50, -1), cornerAt(50, 1), cornerAt(1250, -1)]
      measured.add(`${left.distanceTo(right).toFixed(2)} ${right.distanceTo(end).toFixed(2)}`)
    }
  }
  expect([...measured]).toEqual(['100.00 1200.00'])
})

// Each row gives the height of the first point, x and z of the second finger, and the expected
// place. The foot opposite to the first point is taken within `squareReachPx` (36): a finger at 60
// is 30 from it and gets 30, one at 70 is 40 away and keeps 70. In the last row the foot would be
// 35 away, near enough, but 104 lies beyond the end of the edge at 100.
test.each([
  ['a joint square to its edges, with the second finger a little higher', 30, 10, 38, [10, -100, 30]],
  ['the same with a glove, a fingertip higher', 30, 10, 60, [10, -100, 30]],
  ['to another place on that edge where the finger is far from it', 30, 10, 70, [10, -100, 70]],
  ['along the edge of the first point', 30, -10, 45, [-10, -100, 45]],
  ['to no place beyond the end of an edge', 104, 10, 69, [10, -100, 69]],
])('a distance is measured %s', (_case, startZ, x, z, expected) => {
  const [left, right] = [box(), box()]
  left.position.x = -110
  right.position.x = 110
  const { app, pointerAt } = createSceneApp(left, right)
  const distance = { mode: 'distance', measures: 'distance', points: [[-10, -100, startZ]] }
  Object.assign(app.session.shell, { runningTool: distance })
  // 3 units into the panel, on either side of the joint, so the finger is on the face and not
  // exactly on the edge.
  const { point } = app.selection.evaluateSnap(pointerAt(x + Math.sign(x) * 3, z), 'commit')
  expect(point!.map((value) => Math.round(value * 100) / 100)).toEqual(expected)
})

test('locked and hidden objects are passed through', () => {
  const [front, hidden, back] = [box(100), box(120), box(140)]
  front.userData['attributes'] = { mode: lockedMode }
  hidden.visible = false
  const { app, pointerAt } = createSceneApp(front, hidden, back)
  expect(app.selection.meshHitAt(pointerAt(0, 0))?.object).toBe(back)
})

test('of several curves the one that shows nearest to the finger comes first, however far away, and never a dimension line', () => {
  // Depth and height of each curve. `near` shows 4 from the finger but lies 300 deeper than `far`,
  // which shows 9 away: the distance on the screen decides. The dimension line, at 1, would come
  // first if it counted.
  const [near, far, dimension] = [
    [300, 4],
    [0, 9],
    [0, 1],
  ].map(([y, z]) => line([-50, y!, z!], [50, y!, z!]))
  dimension!.userData['objectType'] = 'DimLinear'
  const { app, pointerAt } = createSceneApp(far!, dimension!, near!)
  expect(app.selection.seenCurvesNear(pointerAt(0, 0)).map(({ object }) => object)).toEqual([near, far])
})

test('a curve is found on a face, and not behind it', () => {
  const onFace = line([-50, -101, 0], [50, -101, 0])
  const behind = line([-50, 300, 50], [50, 300, 50])
  const { app, pointerAt } = createSceneApp(box(), onFace, behind)
  expect(app.selection.seenCurvesNear(pointerAt(0, 2)).map(({ object }) => object)).toEqual([onFace])
  // The finger is exactly on the curve behind the box, and the one on the face is 50 away.
  expect(app.selection.seenCurvesNear(pointerAt(0, 50))).toEqual([])
})

test('beside the model a tool gets a free place, but none behind a locked wall', () => {
  const wall = box()
  const { app, pointerAt } = createSceneApp(wall)
  const { session, opened, selection } = app
  // The rounded place, or the reason where there is none.
  const taken = (x: number) => {
    const picked = selection.pickToolPoint(pointerAt(x, 10))
    return picked.point?.toArray().map(Math.round) ?? (picked as NoToolPoint).reason
  }
  expect(selection.pickToolPoint(pointerAt(0, 10))).toMatchObject({ snapped: true })
  expect(taken(180)).toEqual([180, -100, 10])
  // Replacing it on `opened` takes effect at once, since the picking code calls it there each
  // time; a copy taken apart beforehand would still give the old answer.
  opened.isEffectivelyLocked = () => true
  // Without a last point the free place lay at depth -100; with this one it takes the depth 500.
  const last = new Vector3(180, 500, 10)
  session.shell.runningTool = { mode: 'any', points: [last], takeTap() {}, cancel() {} }
  expect([taken(180), taken(0)]).toEqual([[180, 500, 10], 'locked'])
  // Without snapping the locked wall no longer stands in the way, and the place over it gets the
  // depth of the last point, too.
  session.selection.objectSnapSettings.enabled = false
  expect(taken(0)).toEqual([0, 500, 10])
})

test('on a line that the tool gives, a corner counts, and not the wall behind the finger', () => {
  const { app, pointerAt } = createSceneApp(box())
  const upwards = new Ray(new Vector3(0, -300, 0), new Vector3(0, 0, 1))
  const taken = (x: number, z: number) =>
    app.selection.pickToolPoint(pointerAt(x, z), upwards).point?.toArray()
  expect(taken(20, 30)?.map(Math.round)).toEqual([0, -300, 30])
  // The corner itself comes back, not its foot on the line at 0, -300, 100.
  expect(taken(98, 98)).toEqual([100, -100, 100])
  // This line starts at the height of the corner, whose foot on it would be the very start. So the
  // corner doesn't count, and the line gives its place beside the finger, at 98.
  const onFloor = new Ray(new Vector3(0, -300, 100), new Vector3(0, 0, 1))
  expect(app.selection.pickToolPoint(pointerAt(98, 98), onFloor).point?.toArray().map(Math.round)).toEqual([
    0, -300, 98,
  ])
  // Nobody sees how far into the picture the corner lies.
  const intoPicture = new Ray(new Vector3(0, -300, 0), new Vector3(0, 1, 0))
  expect(app.selection.pickToolPoint(pointerAt(98, 98), intoPicture)).toMatchObject({ reason: 'end-on' })
})

test('a panel is moved by its corner, not by a line on the ground far before it, and a line by its end', () => {
  // Its end shows at the same place as the corner of the box, but 800 nearer to the eye. Neither
  // sight nor distance from the finger can prefer the corner; what is selected decides.
  const ground = line([-100, -900, -100], [100, -900, -100])
  const { app, pointerAt } = createSceneApp(box(), ground)
  Object.assign(app.session.shell, { runningTool: { mode: 'any', movesSelection: true } })
  const taken = () => app.selection.pickToolPoint(pointerAt(98, -102)).point?.toArray()
  expect(taken()).toEqual([100, -100, -100])
  app.session.opened.selectedMembers.add(ground)
  expect(taken()).toEqual([100, -900, -100])
})

describe('the live preview', () => {
  let frames: (() => void)[]
  beforeEach(() => {
    frames = []
    // Keeps the frames instead of running them, so the test says when one comes. `push` returns
    // the new length, which serves as a handle that is never 0.
    vi.stubGlobal('requestAnimationFrame', (frame: () => void) => frames.push(frame))
    vi.stubGlobal('cancelAnimationFrame', () => {})
    vi.stubGlobal('Element', class {})
  })
  afterEach(() => vi.unstubAllGlobals())

  test('many moves are answered once, for the last of them, and only while a tool takes points', () => {
    const { app, pointerAt } = createSceneApp(line([0, 0, 0], [90, 0, 0]))
    const move = () => {
      for (const x of [0, 40, 89]) app.selection.onSnapPointerMove(pointerAt(x, 0))
      // Empties the list before it runs the frames: one that is asked for meanwhile waits for the
      // next round.
      for (const frame of frames.splice(0)) frame()
      return app.session.selection.currentSnap?.point
    }
    expect(move()).toBeUndefined()
    app.session.selection.workplanePickMode = 'three-point'
    expect(move()).toEqual([90, 0, 0])

    app.selection.dropSnapPreview()
    app.selection.onSnapPointerMove(pointerAt(0, 0))
    expect(frames).toHaveLength(1)
    // The tool ends between the move and its frame. The frame still runs, and must look again
    // whether points are wanted.
    app.session.selection.workplanePickMode = ''
    frames[0]!()
    expect(app.session.selection.currentSnap).toBeNull()
  })
})

test('on the cut of a column an angle is measured, though its foot shows at the same place', () => {
  const column = new Mesh(new BoxGeometry(100, 400, 80), new MeshBasicMaterial())
  const corners = [
    [-50, -40],
    [50, -40],
    [50, 40],
    [-50, 40],
  ].map(([x, z]) => new Vector3(x, 0, z))
  // The outline of the cut at y = 0, closed by the remainder: side 3 leads from the last corner
  // back to the first.
  const sides = corners.map((from, side) => {
    const to = corners[(side + 1) % 4]!
    return { from, to, corners: [from, to], solid: column }
  })
  const { app, pointerAt } = createSceneApp(column)
  const { display, shell } = app.session
  const plane = new Plane(new Vector3(0, 1, 0))
  Object.assign(display, { sectionCaps: [{ sides }], sectionClippingPlanes: [plane] })
  Object.assign(display.sectionPlaneState, { enabled: true })
  // Stands for a section that keeps what lies at y = 0 or deeper. The foot of the column at y =
  // 200 is kept and shows just where the cut does, so only the depth of the points tells which was
  // taken.
  app.display.isKeptBySection = app.display.isHitKeptBySection = (_, { y }) => y >= 0
  app.display.isLineKeptBySection = (_, from, to) => from.y >= 0 || to.y >= 0
  const points: (readonly number[])[] = []
  Object.assign(shell, { runningTool: { mode: 'angle', measures: 'angle', points } })
  for (const [x, z] of [
    [54, 0],
    [54, 43],
    [-53, 43],
  ] as const) {
    const snap = app.selection.evaluateSnap(pointerAt(x, z), 'commit')
    if (!snap.ok) throw new Error('Nothing to snap to')
    // An answer may move the point before it. This must come before the `push`, or it would
    // replace the new point. `points` is the tool's own array, so the next tap sees both changes.
    if (snap.last) points.splice(-1, 1, snap.last.worldPoint)
    points.push(snap.point)
  }
  expect(points.map(([, depth]) => depth)).toEqual([0, 0, 0])
  // From behind, the column hides its cut.
  plane.normal.y = -1
  expect(app.selection.evaluateSnap(pointerAt(54, 43), 'commit').candidate?.isOnCut).toBeUndefined()
})

test('from afar a tap looks closely at the few panels below the middle of the finger, not at thousands around it', () => {
  const panels = Array.from({ length: 3600 }, (_, index) => {
    const panel = new Mesh(new BoxGeometry(0.9, 0.1, 0.9))
    panel.position.set((index % 60) - 30, 0, Math.floor(index / 60) - 30)
    return panel
  })
  const { app, pointerAt } = createSceneApp(...panels)
  // Only counts; the real test still runs. Fewer than 1000 calls for 3600 panels means that most
  // of them were never looked at one by one.
  const boxes = vi.spyOn(Ray.prototype, 'intersectsBox')
  app.selection.evaluateSnap(pointerAt(0, 0), 'commit')
  expect(boxes.mock.calls.length).toBeLessThan(1000)
  // The spy sits on the prototype, which other tests in this file share.
  boxes.mockRestore()
})

test('the model has been looked through before the first tap of a tool', async () => {
  const { app, pointerAt } = createSceneApp(new Mesh(new BoxGeometry(100, 100, 100)))
  const lookThrough = vi.spyOn(app.session.opened.currentModel!, 'updateMatrixWorld')
  app.selection.preparePicking()
  // The preparation runs on its own after the call returns, so the test waits for its one pass.
  // The count must still be 1 after the tap.
  await expect.poll(() => lookThrough.mock.calls.length).toBe(1)
  app.selection.evaluateSnap(pointerAt(0, 0), 'commit')
  expect(lookThrough).toHaveBeenCalledTimes(1)
})
