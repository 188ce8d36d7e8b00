/*
 * Checks that a command changes exactly what is marked, however it came to be marked. openSite
 * builds a model with one thing of each kind, the table of ways marks something in it, and the
 * table of commands acts on that. The main test opens a new site for each way, runs the commands
 * one after another, compares what changed with the expected names and takes each command back
 * before the next. Two smaller tests follow, on the description of a copied block and on moving
 * things that are incomplete.
 */
import { type Line, type Mesh, type Object3D, Vector3 } from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { blockOf, editedLayers, joinedCurve, polysurface, text } from '../../tests/support/edited_model.ts'
import { createWholeApp, stubPage } from '../../tests/support/whole_app.ts'
import type { App } from '../app.ts'
import type { ViewportKey } from '../base/view/view_keys.ts'

beforeEach(stubPage)
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** Nothing stands on it at first. */
const storeLayer = editedLayers.length
/**
 * The added layer comes last, so its index is the former length and the other layers keep theirs.
 */
const layers = [
  ...editedLayers,
  { id: 'store', name: 'store', fullPath: 'store', color: { r: 9, g: 9, b: 9, a: 255 } },
]

/**
 * The same colour as "#ff0000", which the way by colour searches for.
 */
const red = { r: 255, g: 0, b: 0, a: 255 }

/**
 * One of each kind of thing that a tap can mean, side by side: in groups of the file and of the user, in blocks, in blocks in
 * blocks, and taken apart.
 */
function openSite() {
  const { app, openModel } = createWholeApp(() => {})
  const { session, shell, pageControls, layerTools, planeTools, navigation, selection, views, edit } = app
  // Answers each question with yes, so that commands which ask first go on by themselves.
  shell.askUser = async () => true
  const objects = new Map<string, Object3D>()
  // Registers an object under its name and writes its layer and further facts into its attributes,
  // which must exist already. The expected results below are written with these names.
  const put = <Made extends Object3D>(name: string, object: Made, layerIndex = 0, facts = {}): Made => {
    objects.set(name, object)
    object.name = name
    Object.assign(object.userData['attributes'], { layerIndex, ...facts })
    return object
  }
  const panel = (name: string, layer?: number, facts?: object): Mesh =>
    put(name, polysurface(2), layer, facts)
  const line = (name: string, layer?: number, facts?: object): Line => put(name, joinedCurve(2), layer, facts)
  // Moves a part up by 1.2 for each step, two steps being 2.4, so that the parts of a block lie
  // beside each other and can be tapped one by one.
  const above = <Made extends Object3D>(object: Made, count: number) => object.translateY(1.2 * count)

  const things = [
    panel('wall'),
    line('pipe', 1),
    put('door', blockOf(panel('leaf', 1), above(line('sill'), 1)), 2),
    panel('left', 0, { groupIds: [7] }),
    line('right', 1, { groupIds: [7], drawColor: red }),
    panel('lamp'),
    put('note', text('N', 1)),
    panel('slab'),
    put(
      'nest',
      blockOf(
        put('window', blockOf(panel('glass'), above(line('seal', 0, { drawColor: red }), 1))),
        above(line('rail'), 2),
      ),
    ),
    panel('roof'),
    panel('eaves', 1),
    put('tower', blockOf(panel('GB-1', 0, { name: 'GB-1' }), above(panel('GB-2', 0, { name: 'GB-2' }), 1))),
    panel('rock'),
    panel('cellar'),
  ]
  // Four things to a row, 4 apart in x and 5 in y. The note has index 6 and so stands at x 8, y 5.
  for (const [index, thing] of things.entries())
    thing.position.set(4 * (index % 4), 5 * Math.floor(index / 4), 0)
  openModel(layers, ...things)
  // The box is cloned because expandByScalar changes it in place. The margin of 1 keeps the
  // outermost things inside the picture.
  navigation.frameViewPreset('top', session.display.modelBounds.clone().expandByScalar(1))

  // Lets waiting timers run and draws one frame, so that work put off until later is done before
  // anything is read.
  const rest = () => {
    vi.runAllTimers()
    pageControls.runFrame(performance.now())
  }
  const mark = (...names: string[]) =>
    selection.selectItems(names.map((name) => selection.resolveSelectionItem(objects.get(name)!)))
  // Each command works on what was marked just before it. The lamp and the note become a group,
  // roof and eaves are joined, and the slab comes apart into its faces. Exploding at the glass
  // takes only the outer block apart, so glass and seal stay together. The locked rock and the
  // hidden cellar must not turn up in any expected result.
  const prepare: [names: string[], command: () => unknown][] = [
    [['lamp', 'note'], edit.groupSelectionTemporarily],
    [['roof', 'eaves'], edit.joinSelection],
    [['slab'], edit.explodeSelection],
    [['glass'], edit.explodeSelection],
    [['rock'], layerTools.toggleSelectionLock],
    [['cellar'], layerTools.hideCurrentComponent],
  ]
  for (const [names, command] of prepare) {
    mark(...names)
    command()
  }
  // Otherwise the thing prepared last could still count as marked when a way begins.
  selection.clearSelection()
  rest()

  function tap(name: string, view: ViewportKey = 'single') {
    // A place in the object's own coordinates, carried to the world and then to pixels, so the tap
    // follows the object wherever it stands.
    const place = new Vector3(0.9, 0.2, 0).applyMatrix4(objects.get(name)!.matrixWorld)
    const { x, y } = views.projectToLayerPixels(place)!
    const finger = { clientX: x, clientY: y, pointerId: 1, pointerType: 'touch' }
    // The view is added only for one of the four; this finger has no target element from which it
    // could be found.
    selection.handleSelectTap({ ...finger, ...(view !== 'single' && { quadView: view }) }, view)
    vi.advanceTimersByTime(1000)
  }
  /** The left half of what the view from above shows is cut away. */
  function cut() {
    // The rotation is a quarter turn about y, which makes the plane face along x. It stands at x
    // 7, between the columns at 4 and 8.
    planeTools.restoreSectionPlane({
      created: true,
      state: { enabled: true },
      position: [7, 0, 0],
      quaternion: [0, Math.SQRT1_2, 0, Math.SQRT1_2],
      scale: [99, 99, 1],
    })
    rest()
  }
  /** Over everything, to the left. */
  function drawWindow() {
    // Starts at x 399 and ends at x 1. Drawn to the left, the window takes whatever it touches.
    selection.startSelectionLongPress({ clientX: 399, clientY: 2, pointerId: 1, pointerType: 'touch' })
    vi.advanceTimersByTime(600)
    // The far corner is written straight into the gesture that the long press has started, with no
    // move events in between.
    Object.assign(session.selection.rectangleGesture!, { currentX: 1, currentY: 799 })
    selection.finishWindowSelection()
  }
  return { app, objects, rest, tap, cut, drawWindow }
}

type Site = ReturnType<typeof openSite>

/** Each way to mark something, and what it marks. */
const ways: [way: string, marked: string, mark: (site: Site) => unknown][] = [
  ['a tap on an object', 'wall', ({ tap }) => tap('wall')],
  ['a tap on a block', 'leaf sill', ({ tap }) => tap('sill')],
  ['a tap on a block in one that came apart', 'glass seal', ({ tap }) => tap('glass')],
  ['a tap beside that block', 'rail', ({ tap }) => tap('rail')],
  ['a tap on a panel of a building', 'GB-2', ({ tap }) => tap('GB-2')],
  ['a tap on a group of the file', 'left right', ({ tap }) => tap('right')],
  ['a tap on a group of the user', 'lamp note', ({ tap }) => tap('lamp')],
  ['a tap on joined surfaces', 'roof eaves', ({ tap }) => tap('eaves')],
  [
    'a tap on a group of the file with a locked object',
    'left',
    ({ app, objects, tap }) => {
      // Locked before the tap, so the group is marked without it.
      app.opened.setLockOverride(objects.get('right')!, true)
      tap('left')
    },
  ],
  [
    'a tap on a group of the file whose first object is hidden',
    'right',
    ({ app, objects, tap }) => {
      // The hidden object is the first of its group, so the group has to be found through the one
      // that is still seen.
      app.opened.setHidden(objects.get('left')!, true)
      app.display.runVisibilityPass()
      tap('right')
    },
  ],
  [
    'a tap on joined surfaces, one of which is hidden with its layer afterwards',
    'roof',
    ({ app, tap }) => {
      tap('eaves')
      // The eaves lie on layer 1 and the roof on layer 0, so hiding the layer takes away one half
      // of the joined pair.
      app.opened.setLayerShown(1, false)
      app.display.runVisibilityPass()
      app.layerTools.deselectHidden()
    },
  ],
  [
    'a tap on joined surfaces, one of which is hidden with its layer and shown again',
    'roof eaves',
    ({ app, tap }) => {
      tap('eaves')
      // The second round shows the layer again, and the eaves must come back into what is marked
      // without another tap.
      for (const isShown of [false, true]) {
        app.opened.setLayerShown(1, isShown)
        app.layerTools.renderLayerPanel()
        app.layerTools.deselectHidden()
      }
    },
  ],
  [
    'a tap on a group of the file while an object of it is locked',
    'left right',
    ({ app, objects, tap }) => {
      app.opened.setLockOverride(objects.get('right')!, true)
      tap('left')
      // The lock is lifted only after the tap, and the object that was left out then has to belong
      // to the marked group.
      app.layerTools.clearManualLocks()
    },
  ],
  [
    'a tap on a group of the file while an object of it is deleted with its layer',
    'left right',
    ({ app, tap }) => {
      deleteLayer(app, 1)
      tap('left')
      // The deleted object comes back after the tap and must be marked together with its partner.
      undo(app)
    },
  ],
  [
    'a tap on a group of the file from which another was made while one object was hidden',
    'left',
    ({ app, objects, tap }) => {
      const setHidden = (isHidden: boolean) => {
        app.opened.setHidden(objects.get('left')!, isHidden)
        app.display.runVisibilityPass()
      }
      // While left is hidden, right and wall become a new group. Once left is shown again it
      // stands alone, because its former partner belongs to the newer group.
      setHidden(true)
      app.selection.setContinuousAdd(true)
      for (const name of ['right', 'wall']) tap(name)
      app.edit.groupSelectionTemporarily()
      app.selection.setContinuousAdd(false)
      setHidden(false)
      tap('left')
    },
  ],
  ['a tap on a part', '面1', ({ tap }) => tap('slab')],
  [
    'taps that add',
    'wall left right leaf sill',
    ({ app, tap }) => {
      app.selection.setContinuousAdd(true)
      // The tap on left has already marked right. The last tap must not take the group out again.
      for (const name of ['wall', 'left', 'leaf', 'right']) tap(name)
    },
  ],
  [
    'a long press on one of all',
    'wall pipe leaf sill lamp note 面1 面2 glass seal rail roof eaves GB-1 GB-2',
    ({ app, objects }) => {
      app.selection.selectAllVisible()
      // Taking out left takes right with it, because both belong to one group.
      app.selection.toggleInSelection(objects.get('left')!)
    },
  ],
  [
    'a window',
    'wall pipe leaf sill left right lamp note 面1 面2 glass seal rail roof eaves GB-1 GB-2',
    ({ drawWindow }) => drawWindow(),
  ],
  ['the type curve', 'pipe right rail', ({ app }) => app.selection.selectByType('curve')],
  ['the type block', 'leaf sill glass seal', ({ app }) => app.selection.selectByType('block')],
  [
    'all but the curves',
    'wall leaf sill left lamp note 面1 面2 glass seal roof eaves GB-1 GB-2',
    ({ app }) => {
      // Selecting by type takes right without left, so inverting has to bring back left alone.
      // Sill and seal are curves as well but count as parts of their blocks.
      app.selection.selectByType('curve')
      app.selection.invertSelection()
    },
  ],
  [
    'the curves again',
    'pipe right rail',
    ({ app, tap }) => {
      app.selection.selectByType('curve')
      // Replaces the curves, which makes them the previous selection.
      tap('wall')
      app.selection.selectPrevious()
    },
  ],
  [
    'a colour',
    'left right glass seal',
    ({ app }) => {
      // Only right and seal have this colour; left and glass are marked with them because they
      // belong to the same group or block.
      Object.assign(app.ui.selectByColorValue, { value: '#ff0000' })
      Object.assign(app.ui.selectByColorTolerance, { value: '1' })
      app.selection.selectByColor({ preventDefault() {} } as Event)
    },
  ],
  [
    'a layer',
    'pipe leaf sill right eaves',
    ({ app }) => {
      // Pipe, leaf, right and eaves lie on this layer. The sill does not, but comes along with its
      // block.
      app.session.layerTools.layerActionSheetIndex = 1
      app.layerTools.selectLayerObjects()
    },
  ],
  [
    'a search',
    'GB-2',
    ({ app }) => {
      Object.assign(app.ui.boardSearch, { value: 'GB-2' })
      app.field.runFieldSearch()
    },
  ],
  [
    'a tap on a group of which the filter lets one object through',
    'left',
    ({ app, tap }) => {
      // The other object of the group is a curve, so the filter keeps it out.
      app.session.selection.selectionFilter = { enabled: true, types: new Set(['polysurface']) }
      tap('left')
    },
  ],
  [
    'the filter',
    'leaf sill note glass seal',
    ({ app }) => {
      // Everything is selected first, so the filtered selection has to replace the former one and
      // not add to it.
      app.selection.selectAllVisible()
      app.session.selection.selectionFilter = { enabled: true, types: new Set(['block', 'text']) }
      app.selection.selectAllVisible()
    },
  ],
  [
    'all of a cut model',
    'leaf sill left right lamp note roof eaves GB-1 GB-2 面1 面2',
    ({ app, cut }) => {
      // Wall, pipe and the nest stand at x 0 or 4 and are gone. Right, lamp and roof stand there
      // too, but are marked through partners that can still be seen.
      cut()
      app.selection.selectAllVisible()
    },
  ],
  [
    'a tap in one of the four views',
    'left right',
    ({ app, tap }) => {
      app.navigation.setQuadViewEnabled(true)
      // Only the active one of the four views takes a pointer, so it has to be the one that is
      // tapped.
      app.navigation.activateQuadView('top')
      tap('right', 'top')
    },
  ],
]

function deleteLayer({ session, layerTools }: App, index: number) {
  // Names the layer that the dialog then works on, so it is set before the dialog opens.
  session.layerTools.layerActionSheetIndex = index
  layerTools.openLayerEditDialog('delete')
  layerTools.applyLayerEdit()
}

const tapAt = { clientX: 0, clientY: 0, pointerId: 1 }

function pointToPoint(kind: 'move' | 'copy') {
  return ({ selection, edit, session }: App) => {
    edit.startDrawingTool(`${kind}-point`)
    for (const x of [0, 50]) {
      // Gives the tool its points directly: first x 0, then x 50, which makes a shift of 50 along
      // x. Where the tap itself lies does not matter.
      selection.pickToolPoint = () => ({ point: new Vector3(x, 0, 0), snapped: false })
      session.shell.runningTool!.takeTap(tapAt)
    }
  }
}

function changeColor({ ui, edit }: App) {
  Object.assign(ui.objectPropertiesLayer, { value: '' })
  Object.assign(ui.objectPropertiesColorSource, { value: 'object' })
  Object.assign(ui.objectPropertiesColor, { value: '#123456' })
  // Visible and unlocked, as the marked objects already are, so that the colour is the only
  // difference.
  Object.assign(ui.objectPropertiesVisible, { checked: true })
  Object.assign(ui.objectPropertiesLocked, { checked: false })
  edit.submitObjectProperties({ preventDefault() {} } as Event)
}

/** What each command changes about an object. */
const commands: [name: string, run: (app: App) => unknown, takeBack: (app: App) => unknown][] = [
  ['move', pointToPoint('move'), undo],
  ['copy', pointToPoint('copy'), undo],
  ['colour', changeColor, undo],
  [
    'another layer',
    ({ edit }) => {
      edit.assignSelectionToLayer(storeLayer, false)
    },
    undo,
  ],
  ['delete', ({ edit }) => edit.deleteSelectionForSession(), undo],
  [
    'lock',
    ({ layerTools }) => layerTools.toggleSelectionLock(),
    ({ layerTools }) => layerTools.toggleSelectionLock(),
  ],
]

function undo({ edit }: App) {
  edit.runHistoryStep('undo')
}

test.each(ways)('%s: what is marked is what each command takes', async (_, expected, mark) => {
  const site = openSite()
  const { app, rest } = site
  const { session, opened, layerTools } = app
  // Objects without a name go by their parent's. A prefix up to the dot, the copy suffix and
  // spaces are removed, so "slab · 面 1（副本）" becomes "面1" and a copy counts under the name of its
  // original. Sorting makes the order irrelevant.
  const namesOf = (objects: Iterable<Object3D>) =>
    [...objects]
      .map(({ name, parent }) => (name || parent!.name).replace(/^.* · |（副本）$| /g, ''))
      .sort()
      .join(' ')
  const marked = () => namesOf(session.opened.selectedMembers)
  const shown = () => session.opened.renderableObjects.filter(opened.isVisibleInModel)
  // Sums up each object as one string of visibility, lock, layers, colour and place, so that two
  // states can be compared directly. The matrices are updated first, or a move would not show.
  // Their values are rounded to four decimals, which hides the noise of moving there and back.
  const looks = () => {
    session.opened.currentModel!.updateMatrixWorld(true)
    const lookOf = (object: Object3D) => [
      opened.isVisibleInModel(object),
      opened.isEffectivelyLocked(object),
      opened.layerIndicesOf(object),
      object.userData['tavikObjectColorOverride'],
      object.matrixWorld.elements.map((value) => Math.round(value * 1e4)),
    ]
    return new Map(session.opened.renderableObjects.map((object) => [object, String(lookOf(object))]))
  }
  // Goes through the objects of both states: one that was deleted or newly made has a look in only
  // one of them and therefore counts as changed.
  const changedSince = (former: ReadonlyMap<Object3D, string>) => {
    const now = looks()
    return namesOf(
      [...new Set([...former.keys(), ...now.keys()])].filter(
        (object) => former.get(object) !== now.get(object),
      ),
    )
  }

  mark(site)
  rest()
  const found = [['marked', marked()]]
  for (const [name, run, takeBack] of commands) {
    // Taken anew for each command, so that a difference is charged to the command that made it.
    const before = looks()
    await run(app)
    rest()
    found.push([name, changedSince(before)])
    takeBack(app)
    rest()
    // The changes are appended to the marked names. The text is right only if the same things are
    // marked and nothing differs any more.
    found.push([`after ${name} was taken back`, marked() + changedSince(before)])
  }
  layerTools.setIsolationMode('hide')
  found.push(['isolate', namesOf(shown())])
  // Has to end before the next list is taken, or only the isolated objects would be in it.
  layerTools.cancelIsolation()
  const before = shown()
  layerTools.hideCurrentComponent()
  found.push(['hide', namesOf(before.filter((object) => !shown().includes(object)))])
  const wanted = expected.split(' ').sort().join(' ')
  // Keeps just the wrong pairs, so a failure shows each command that disagreed and what it took
  // instead.
  expect(found.filter(([, names]) => names !== wanted)).toEqual([])
})

test.each([false, true])(
  'the copy of a placed block is described as its original is, large model: %s',
  (isLarge) => {
    const { app, openModel } = createWholeApp(() => {}, { isLarge })
    // The two parts lie on different layers, 0 and 1, before the block is copied to layer 0.
    const [leaf, sill] = [polysurface(2), polysurface(2)]
    for (const [layerIndex, part] of [leaf, sill].entries())
      Object.assign(part.userData['attributes'], { layerIndex })
    openModel(layers, blockOf(leaf, sill))
    vi.runAllTimers()
    const describe = () => app.ui.objectInfoLine.textContent
    app.selection.selectObject(leaf)
    const original = describe()
    app.edit.assignSelectionToLayer(0, true)
    vi.runAllTimers()
    // Makes sure that the copy is selected now; otherwise the original would be compared with
    // itself.
    expect(app.session.opened.primarySelectedObject).not.toBe(leaf.parent)
    expect(describe()).toBe(original)
  },
)

test('who moved a block without its deleted parts and one object of a group does not select the rest of the group', () => {
  const { app, openModel } = createWholeApp(() => {})
  const [leaf, sill, left, right] = [0, 1, 2, 3].map(() => polysurface(2)) as [Mesh, Mesh, Mesh, Mesh]
  const door = blockOf(leaf, sill)
  Object.assign(leaf.userData['attributes'], { layerIndex: 1 })
  Object.assign(left.userData['attributes'], { groupIds: [7] })
  // Lies on a layer of its own, so that selecting layer 0 marks left without its partner.
  Object.assign(right.userData['attributes'], { groupIds: [7], layerIndex: 2 })
  openModel(layers, door, left, right)
  // Removes the leaf, which leaves the door incomplete before it is selected and moved.
  deleteLayer(app, 1)
  app.session.layerTools.layerActionSheetIndex = 0
  app.layerTools.selectLayerObjects()
  pointToPoint('move')(app)
  // The door is still moved as one block although a part is missing, and right is not drawn in
  // through its group.
  expect(app.selection.transformableRoots()).toEqual([door, left])
})
