/*
 * Dresses a few meshes and curves for a display mode and checks which material each one ends up
 * wearing, which are shared and when they are disposed. Each test starts with a new app and an
 * empty model of two layers, one red and one black. Objects are added first, then a rebuild gives
 * them their base materials, and passes for selection, locking or ghosting start from those. No
 * renderer takes part: colours, flags and shader hooks are read from the materials themselves.
 */
import {
  BoxGeometry,
  BufferGeometry,
  Color,
  Group,
  Line,
  LineBasicMaterial,
  Loader,
  type Material,
  Mesh,
  MeshBasicMaterial,
  MeshPhysicalMaterial,
  MeshStandardMaterial,
  PerspectiveCamera,
  PointLight,
  Texture,
} from 'three'
import { beforeEach, expect, test, vi } from 'vitest'
import { lockedMode } from '../../tests/support/decoded_records.ts'
import { blockOf } from '../../tests/support/edited_model.ts'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { App } from '../app.ts'
import { finish } from '../base/interaction/steps.ts'
import { installLineLift } from '../base/view/line_lift.ts'
import { createObjectLookups } from '../open_model/object_lookups.ts'
import { renderedModeId } from './core/display_mode_overrides.ts'
import { createDisplay } from './index.ts'

let app: App
let model: Group
/**
 * All tests share this one, so a test that needs other properties clones it first.
 */
const loaderDefault = new MeshStandardMaterial({ name: Loader.DEFAULT_MATERIAL_NAME, metalness: 0.8 })

beforeEach(() => {
  app = { ...createRecordingApp().app, ui: createFakeUi() }
  // Filled in place, not replaced: the display code takes these objects out of the app when it is
  // created, and would go on using the old ones.
  Object.assign(app.opened, createObjectLookups(app))
  Object.assign(app.display, createDisplay(app))
  model = new Group()
  // In hex, 200, 30, 30 is c81e1e, the red that many tests expect.
  model.userData.layers = [{ color: { r: 200, g: 30, b: 30 } }, { color: { r: 0, g: 0, b: 0 } }]
  app.session.opened.currentModel = model
})

/**
 * The mesh has to be in both places: the model is the scene tree, while the passes go through
 * renderableObjects and would leave out a mesh that is missing there.
 */
function panel(layerIndex: number, material: Material = loaderDefault) {
  const mesh = new Mesh(new BoxGeometry(), material)
  mesh.userData = { objectType: 'Brep', attributes: { layerIndex, materialIndex: -1 } }
  model.add(mesh)
  app.session.opened.renderableObjects.push(mesh)
  return mesh
}

test('an object that the file draws rendered keeps its render material in shaded views', () => {
  const paint = new MeshStandardMaterial({ color: new Color(0, 0, 0.5) })
  // Linear 0.5 is 188 in sRGB, or bc in hex, while this record says 128, or 80. So the blue that
  // is read back tells which of the two was used.
  paint.userData.tavikLegacyDiffuseSrgb = [0, 0, 128]
  const all = '00000000-0000-0000-0000-000000000000'
  const [plain, rendered, onBlackLayer] = [panel(0, paint), panel(0, paint), panel(1, paint)]
  for (const { userData } of [plain, rendered, onBlackLayer]) {
    Object.assign(userData.attributes, {
      materialSource: { name: 'ObjectMaterialSource_MaterialFromObject', value: 1 },
      materialIndex: 0,
    })
  }
  rendered.userData.attributes.displayModeOverrides = [{ viewportId: all, displayModeId: renderedModeId }]
  app.session.opened.modelHasOwnDisplayModes = true
  showIn('shaded')
  expect([plain, rendered, onBlackLayer].map(colorOf)).toEqual(['#c81e1e', '#000080', '#ffffff'])
  app.session.opened.layerSessionColors.set(0, '#00ff00')
  showIn('shaded')
  expect([plain, rendered].map(colorOf)).toEqual(['#00ff00', '#000080'])
  showIn('rendered')
  expect(colorOf(rendered)).toBe('#0000bc')
})

/**
 * The rebuild is a generator that pauses between portions of objects, so it has to be run to its
 * end before a material is looked at.
 */
function showIn(displayMode: App['session']['shell']['displaySettings']['displayMode']) {
  app.session.shell.displaySettings.displayMode = displayMode
  finish(app.display.rebuildDisplayMaterialsInSteps())
}

/**
 * Object.assign returns the lamp itself, so this can stand inside a table of cases.
 */
const hidden = (lamp: PointLight) => Object.assign(lamp, { visible: false })

/**
 * The hex string is in sRGB, like the colours of layers, though the material keeps linear values.
 * Works for a single material, not for a list.
 */
const colorOf = (object: Mesh) => `#${(object.material as MeshStandardMaterial).color.getHexString()}`

/**
 * Returns an object, since a plain number would be copied at 0 and never show later disposals.
 */
function countDisposals(material: Material) {
  const counted = { disposals: 0 }
  material.addEventListener('dispose', () => counted.disposals++)
  return counted
}

test('objects of one colour share one material, and the last one to leave disposes it', () => {
  const [first, second, dark] = [panel(0), panel(0), panel(1)]
  showIn('shaded')
  expect(first.material).toBe(second.material)
  expect(colorOf(first)).toBe('#c81e1e')
  expect(colorOf(dark)).toBe('#ffffff')

  const shared = first.material as Material
  const disposed = countDisposals(shared)
  app.session.opened.layerSessionColors.set(0, '#00ff00')
  // Only this one is dressed anew. The other still holds the red material, so its count of users
  // does not reach zero yet.
  app.display.applyDisplayModeMaterial(first)
  expect(colorOf(first)).toBe('#00ff00')
  expect(second.material).toBe(shared)
  expect(disposed.disposals).toBe(0)
  // Each call starts with an empty choice of its own, so sharing has to work across calls and not
  // just within one pass.
  app.display.applyDisplayModeMaterial(second)
  expect(second.material).toBe(first.material)
  expect(disposed.disposals).toBe(1)
})

test('a new colour of a layer shows in all of the four views', () => {
  const nextFrame = vi.fn<(run: () => void) => void>()
  // Catches the callback of the scheduled refresh, so that the test can run it at a moment of its
  // own.
  vi.stubGlobal('requestAnimationFrame', nextFrame)
  const mesh = panel(0)
  showIn('shaded')
  const drawn: string[] = []
  // Notes the colour worn at the moment of drawing, which a look after the frame could miss.
  app.display.renderMainFrame = () => drawn.push(colorOf(mesh))
  const drawViews = () => {
    for (const mode of ['shaded', 'transparent'] as const)
      app.display.renderInDisplayMode(mode, new PerspectiveCamera())
  }
  // A first round before the change, so that whatever is kept for a mode is red already and the
  // second round shows whether the refresh reaches it.
  drawViews()
  app.session.opened.layerSessionColors.set(0, '#00ff00')
  app.display.scheduleLayerDisplayRefresh(0)
  vi.unstubAllGlobals()
  nextFrame.mock.lastCall![0]()
  drawViews()
  expect(drawn).toEqual(['#c81e1e', '#c81e1e', '#00ff00', '#00ff00'])
})

test('a colour that the user gives looks as it does when it comes from the file', () => {
  const [fromFile, byHand] = [panel(0), panel(1)]
  app.session.opened.layerSessionColors.set(1, '#c81e1e')
  showIn('shaded')
  // Glow is compared as a product, because the same light can be stored in different ways: half
  // the colour at intensity 1 equals the full colour at 0.5.
  const lookOf = ({ material }: Mesh) => {
    const { color, metalness, roughness, emissiveIntensity, emissive } = material as MeshStandardMaterial
    return { color, metalness, roughness, glow: emissive.clone().multiplyScalar(emissiveIntensity) }
  }
  expect(lookOf(byHand)).toEqual(lookOf(fromFile))
})

test('a rebuild that changes nothing keeps every material', () => {
  const mesh = panel(0)
  showIn('shaded')
  const before = mesh.material as Material
  const disposed = countDisposals(before)
  showIn('shaded')
  expect(mesh.material).toBe(before)
  // Dressing takes the new look before it lets go of the former one. The other way round, the last
  // hold would be gone for a moment and the material disposed.
  expect(disposed.disposals).toBe(0)
})

test('wireframe hides surfaces but leaves them to be tapped, and curves as they are', () => {
  const mesh = panel(0)
  const curve = new Line(new BufferGeometry(), new LineBasicMaterial())
  curve.userData = { objectType: 'Curve', attributes: { layerIndex: 1 } }
  model.add(curve)
  app.session.opened.renderableObjects.push(curve)
  showIn('shaded')
  const curveMaterial = curve.material
  expect(curveMaterial.color.getHex()).toBe(0)
  showIn('wireframe')
  expect(mesh.visible).toBe(true)
  // The flag is on the material and not on the mesh, so nothing is drawn while the object itself
  // still counts as visible.
  expect((mesh.material as unknown as Material).visible).toBe(false)
  // For anything but a mesh, the making of a display material ends after the colour step, so the
  // mode adds no variant.
  expect(curve.material).toBe(curveMaterial)
})

// The last column is the colour a curve has by itself: the black of its layer, or the grey of a
// lock.
test.each([
  ['a curve', {}, 0],
  ['a locked curve', { mode: lockedMode }, 0x555b66],
])('%s has another colour only while its own is that of the background', (_, state, own) => {
  const curve = new Line(new BufferGeometry(), new LineBasicMaterial())
  curve.userData = { objectType: 'Curve', attributes: { layerIndex: 1, ...state } }
  model.add(curve)
  app.session.opened.renderableObjects.push(curve)
  // Says for each background whether the curve keeps its own colour: not on the nearly black one,
  // but on the light blue one.
  const shown = ['#101418', '#8dcdf4'].map((backgroundColor) => {
    Object.assign(app.session.shell.displaySettings, { backgroundColor })
    showIn('shaded')
    app.display.applyHighlightMaterials()
    return curve.material.color.getHex() === own
  })
  expect(shown).toEqual([false, true])
})

test('a curve that takes the colour of its layer is still seen on the face that it lies in', () => {
  const loaded = new LineBasicMaterial()
  installLineLift(loaded)
  const curve = new Line(new BufferGeometry(), loaded)
  curve.userData = { objectType: 'Curve', attributes: { layerIndex: 0 } }
  model.add(curve)
  app.session.opened.renderableObjects.push(curve)
  showIn('shaded')
  const shown = curve.material as LineBasicMaterial
  // A plain clone in three.js leaves out the shader hook and its cache key. Equal keys show that
  // the recoloured copy still has the lift of the loaded material.
  expect([`#${shown.color.getHexString()}`, shown.customProgramCacheKey()]).toEqual([
    '#c81e1e',
    loaded.customProgramCacheKey(),
  ])
})

test('each display mode', () => {
  const unassigned = panel(0)
  const glass = new MeshStandardMaterial({ opacity: 0.2, transparent: true })
  glass.userData.id = 'glass'
  const explicit = panel(0, glass)
  const picture = new MeshStandardMaterial({ map: new Texture() })
  // With this mark a textured material is replaced by an unlit one, which is why a
  // MeshBasicMaterial is expected below.
  picture.userData.tavikDisableLighting = true
  const unlit = panel(0, picture)

  showIn('rendered')
  expect(colorOf(unassigned)).toBe('#ffffff')
  expect((explicit.material as unknown as Material).opacity).toBe(0.2)
  expect(unlit.material).toBeInstanceOf(MeshBasicMaterial)
  expect((unlit.material as unknown as Material).customProgramCacheKey()).not.toContain('back-color')

  showIn('transparent')
  // The opacity is the smaller of the source's own and 0.34, so 1 becomes 0.34, and a source at
  // 0.2 is not made denser.
  expect(unassigned.material).toMatchObject({ transparent: true, opacity: 0.34 })
  expect((unassigned.material as unknown as Material).customProgramCacheKey()).not.toContain('back-color')
  expect(colorOf(unassigned)).toBe('#c81e1e')
})

test('a picture below a drawing is seen as it is, also locked and between lines', () => {
  const paper = new MeshStandardMaterial({ map: new Texture() })
  paper.userData.tavikDisableLighting = true
  const picture = panel(0, paper)
  picture.userData.attributes.mode = lockedMode
  for (const mode of ['shaded', 'wireframe'] as const) {
    showIn(mode)
    app.display.applyHighlightMaterials()
    // The colour multiplies the picture, so only white leaves it untinted. In wireframe the
    // material must stay visible, since pictures are left out of the hiding of surfaces.
    expect([colorOf(picture), (picture.material as unknown as Material).visible]).toEqual(['#ffffff', true])
  }
})

test('a list of materials stays a list, with its holes', () => {
  const mesh = panel(0)
  // Groups of a geometry refer to materials by their index, so closing the hole would give the
  // third group a wrong one.
  mesh.material = [loaderDefault, undefined, loaderDefault] as never
  showIn('shaded')
  const [first, hole, third] = mesh.material as unknown as Material[]
  expect(first).toBe(third)
  expect(first).not.toBe(loaderDefault)
  expect(hole).toBeUndefined()
})

/**
 * The back colour exists only as a uniform that the shader hook adds. With no renderer to compile
 * anything, the hook is called by hand with a program just large enough for it.
 */
function backColorOf(material: Material): Color {
  const program = { uniforms: {} as Record<string, { value: Color }>, fragmentShader: '' }
  material.onBeforeCompile(program as never, null as never)
  return program.uniforms['tavikBackColor']!.value
}

test('selecting tints both sides of an object, and restoring puts everything back', () => {
  const [mesh, other] = [panel(0), panel(0)]
  showIn('shaded')
  const base = mesh.material as Material
  app.session.opened.selectedMembers = new Set([mesh])
  app.display.applyHighlightMaterials()
  const highlighted = mesh.material as unknown as MeshStandardMaterial
  // Mixed with Color and not written as hex, because lerp works on linear values: 38% of the
  // layer's red and 62% of the selection's orange.
  const expected = new Color('#c81e1e').lerp(new Color('#d85b00'), 0.62)
  expect(highlighted.color.getHexString()).toBe(expected.getHexString())
  expect(backColorOf(highlighted)).not.toEqual(backColorOf(base))
  expect(highlighted.emissiveIntensity).toBe(0.08)
  expect(mesh.renderOrder).toBe(20)
  // Both wore the same base material, so the highlight has to be a copy; tinting the shared one
  // would mark this object too.
  expect(other.material).toBe(base)

  const disposed = countDisposals(highlighted)
  // Restoring writes the render order back only if a finite number is recorded here.
  mesh.userData.tavikBaseRenderOrder = 0
  app.display.restoreBaseMaterials()
  // The first call has emptied the list of owned materials, so a second one finds nothing to
  // dispose and the count stays at 1.
  app.display.restoreBaseMaterials()
  expect([mesh.material, mesh.renderOrder, disposed.disposals]).toEqual([base, 0, 1])
})

test('in rendered views a selected object glows as the others do, in the colour of the selection', () => {
  const mesh = panel(0)
  showIn('rendered')
  const { emissiveIntensity } = mesh.material as unknown as MeshStandardMaterial
  app.session.opened.selectedMembers = new Set([mesh])
  app.display.applyHighlightMaterials()
  const selected = mesh.material as unknown as MeshStandardMaterial
  expect([selected.emissiveIntensity, selected.emissive.getHexString()]).toEqual([
    emissiveIntensity,
    'd85b00',
  ])
})

test('in rendered views a mesh with colours of its own is matt: metal would be nearly black there', () => {
  const mesh = panel(0, Object.assign(loaderDefault.clone(), { vertexColors: true }))
  // Any attribute with three numbers per vertex will do as colours, and the positions have the
  // right length.
  mesh.geometry.setAttribute('color', mesh.geometry.getAttribute('position'))
  showIn('rendered')
  expect(mesh.material).toMatchObject({ metalness: 0, vertexColors: true })
})

test.each([
  ['paint glows', {}, [], true],
  ['shiny paint glows', { reflectivity: 1 }, [], true],
  ['metal glows, which would be black', { metalness: 1 }, [], true],
  ['metal does not that has something to mirror', { metalness: 1, envMap: new Texture() }, [], false],
  ['glass does not', { transparent: true, opacity: 0.3 }, [], false],
  ['paint does not that a lamp of the file lights', {}, [new PointLight()], false],
  ['paint glows below a lamp on a hidden layer', {}, [hidden(new PointLight())], true],
])('in rendered views %s', (_, look, lamps, isGlowing) => {
  // An ior of 1 reflects nothing. In three.js, setting reflectivity sets the ior, so the shiny row
  // wins only because its look is spread last.
  const mesh = panel(0, new MeshPhysicalMaterial({ color: 0x00ff00, ior: 1, ...look }))
  Object.assign(mesh.material.userData, { id: 'material of the file' })
  for (const lamp of lamps) model.add(lamp)
  // Lamps are collected from the model, so this comes after they are added and before the rebuild
  // that depends on them.
  app.display.loadFileLights()
  showIn('rendered')
  // A function, since the rebuild below may put another material on the mesh.
  const glows = () => (mesh.material as unknown as MeshStandardMaterial).emissive.getHex() !== 0
  expect(glows()).toBe(isGlowing)
  app.session.shell.displaySettings.renderFileLights = false
  showIn('rendered')
  // With file lights off, lamps no longer count, so lit paint glows as well. Glass and mirroring
  // metal have no lamp in their rows and stay dark.
  expect(glows()).toBe(isGlowing || lamps.length > 0)
})

test('in rendered views paint looks the same in a placed block and beside it', () => {
  const paint = new MeshPhysicalMaterial({ color: 0x00ff00, ior: 1 })
  Object.assign(paint.userData, { id: 'material of the file' })
  const [part, alone] = [panel(0, paint), panel(0, paint)]
  model.add(blockOf(part))
  showIn('rendered')
  expect(part.material).toBe(alone.material)
  app.session.display.fileLights.push(new PointLight())
  showIn('rendered')
  // Beside a block, paint below a lamp stops glowing, as the table above shows. In a block it goes
  // on, with its own colour at 0.48.
  expect(part.material).toMatchObject({ emissive: paint.color, emissiveIntensity: 0.48 })
})

test('what an object takes off by itself stays for the others that wear it, and goes in the end', () => {
  const [edited, other] = [panel(0), panel(0)]
  for (const { userData } of [edited, other]) userData.attributes.mode = lockedMode
  showIn('shaded')
  app.display.applyHighlightMaterials()
  const locked = other.material as Material
  expect(edited.material).toBe(locked)
  const disposed = countDisposals(locked)
  // A limited pass cannot tell at once whether others wear what it took off, so it keeps the
  // former materials on the list.
  app.display.restrictMaterialPass([edited], app.display.restoreBaseMaterials)
  expect([edited.material === locked, other.material === locked, disposed.disposals]).toEqual([
    false,
    true,
    0,
  ])

  // Each pass can leave a former material behind. Once more than 200 have gathered, the worn ones
  // are looked up and the rest disposed, so the list stays short of 250 while the locked one,
  // still worn, survives.
  for (let pass = 0; pass < 300; pass++)
    app.display.restrictMaterialPass([edited], app.display.applyHighlightMaterials)
  expect(disposed.disposals).toBe(0)
  expect(app.session.display.ownedDisplayMaterials.length).toBeLessThan(250)
  // Without a limit every object is restored, so all that is on the list can go.
  app.display.restoreBaseMaterials()
  expect([app.session.display.ownedDisplayMaterials.length, disposed.disposals]).toEqual([0, 1])
})

test('ghosting needs one material per colour, not per object', () => {
  const panels = [panel(0), panel(0), panel(0), panel(1)]
  showIn('shaded')
  app.session.opened.isolationMode = 'ghost'
  app.session.opened.selectedMembers = new Set([panels[0]!])
  app.display.applyHighlightMaterials()
  expect(panels[1]!.material).toBe(panels[2]!.material)
  expect((panels[1]!.material as Material).opacity).toBe(0.14)
  expect((panels[0]!.material as Material).opacity).toBe(1)
  // One for the selected panel, one ghost for the two others of its layer, and one ghost for the
  // panel on the black layer.
  expect(new Set(panels.map(({ material }) => material)).size).toBe(3)
})

test('an object made in the session gives its materials back when it goes', () => {
  const [kept, discarded] = [panel(0), panel(0)]
  showIn('shaded')
  const shared = kept.material as Material
  const disposed = countDisposals(shared)
  // Without the session mark this call does nothing, so objects of the file keep their materials.
  app.display.disposeSessionObjectMaterials(discarded)
  expect(discarded.material).toBe(shared)
  discarded.userData.tavikSessionOnly = true
  app.display.disposeSessionObjectMaterials(discarded)
  expect(discarded.material).toBe(loaderDefault)
  expect(disposed.disposals).toBe(0)
  kept.userData.tavikSessionOnly = true
  app.display.disposeSessionObjectMaterials(kept)
  // The first object gave back its hold without harm to this one; now the last hold is gone.
  expect(disposed.disposals).toBe(1)
})
