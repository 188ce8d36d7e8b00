/*
 * Checks what a scene holds while a picture of it is drawn, and that it is as before afterwards.
 * Each test opens a drawing of its own and looks at the scene inside the callback given to
 * `drawForPicture`, because the changes last only that long. Nothing is really rendered: a few
 * stub methods take the place of the renderer.
 */
import {
  Box3,
  BufferAttribute,
  BufferGeometry,
  Group,
  Line,
  LineBasicMaterial,
  LineLoop,
  LineSegments,
  type Mesh,
  type Object3D,
  PerspectiveCamera,
  Points,
  PointsMaterial,
  Scene,
  Sprite,
  Vector3,
  type Vector4,
  type WebGLRenderer,
} from 'three'
import { expect, test } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createPointingOut } from '../navigation/pointing_out.ts'
import { createPictureLines } from './picture_lines.ts'
import { createRedraw } from './redraw.ts'

/**
 * Four points give 3 lines as an open line, 4 as a loop and 2 as separate pairs.
 */
const corners = new BufferGeometry().setAttribute(
  'position',
  new BufferAttribute(new Float32Array([0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0]), 3),
)

/** Strips are made when they are drawn first. */
function drawnStrips(mesh: Mesh): number {
  const renderer = {
    getViewport: (size: Vector4) => size.set(0, 0, 100, 100),
    getRenderTarget: () => null,
    getPixelRatio: () => 2,
  } as unknown as WebGLRenderer
  const nobody = undefined as never
  // No renderer runs here to call this hook, so it is called by hand before the index is read. Six
  // indices are two triangles, which make one strip.
  mesh.onBeforeRender(renderer, new Scene(), new PerspectiveCamera(), nobody, nobody, nobody)
  return mesh.geometry.index!.count / 6
}

/** A model with 3 + 4 + 2 lines and a hidden one, and points; the screen has two pixels for a CSS pixel. */
function openDrawing() {
  const { app } = createRecordingApp()
  const ink = new LineBasicMaterial()
  const hidden = Object.assign(new Line(corners, ink), { visible: false })
  const dots = new PointsMaterial({ size: 2, sizeAttenuation: false })
  const label = new Sprite()
  const model = new Group().add(
    label,
    new Line(corners, ink),
    new LineLoop(corners, ink),
    new LineSegments(corners, new LineBasicMaterial({ transparent: true, opacity: 0.5 })),
    hidden,
    new Points(corners, dots),
  )
  const scene = new Scene().add(model)
  Object.assign(app.session.shell, { scene, renderer: { getPixelRatio: () => 2 } })
  const state = () => {
    const strips: number[] = []
    let thinLines = 0
    scene.traverseVisible((object: Object3D) => {
      // Loops and segments are subclasses of `Line`, so they count too. A line whose material is
      // invisible adds 0; the hidden one is not even visited.
      if (object instanceof Line) thinLines += Number((object.material as LineBasicMaterial).visible)
      else if ('isMesh' in object) strips.push(drawnStrips(object as Mesh))
    })
    return { strips, thinLines, dotSize: dots.size, isLabelCulled: label.frustumCulled }
  }
  const { pointOut, endPointingOut } = createPointingOut(app)
  // Without this listener the frame would stay in the scene, and the last test would fail.
  app.notices.hear('pictureBegins', endPointingOut)
  return { ...createPictureLines(app, createRedraw(app)), state, scene, pointOut }
}

test('in a large picture strips stand in for the thin lines, and points grow; afterwards all is as before', () => {
  const { drawForPicture, state } = openDrawing()
  const before = state()
  let drawn: unknown
  drawForPicture(5, () => {
    drawn = state()
  })
  // The open line and the loop share `ink`, hence 3 + 4 = 7 strips in one mesh; the see-through
  // pairs have their own 2.
  expect(drawn).toEqual({ strips: [7, 2], thinLines: 0, dotSize: 5, isLabelCulled: false })
  expect(() =>
    drawForPicture(5, () => {
      throw new Error('lost')
    }),
  ).toThrow('lost')
  // Covers both runs, the one that ended well and the one that threw.
  expect(state()).toEqual(before)
})

test('a small picture is drawn with the lines as they are', () => {
  const { drawForPicture, state } = openDrawing()
  drawForPicture(1, () =>
    expect(state()).toEqual({ strips: [], thinLines: 3, dotSize: 1, isLabelCulled: false }),
  )
  // Fails the test if the callback was never called.
  expect.assertions(1)
})

test('the frame around something that was found is in no picture', () => {
  const { drawForPicture, scene, pointOut } = openDrawing()
  const shown = scene.children.length
  pointOut(new Box3(new Vector3(), new Vector3(1, 1, 1)))
  expect(scene.children).toHaveLength(shown + 1)
  drawForPicture(1, () => expect(scene.children.filter(({ renderOrder }) => renderOrder > 0)).toEqual([]))
  expect.assertions(2)
})
