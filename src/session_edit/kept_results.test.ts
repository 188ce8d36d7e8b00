import {
  type BufferGeometry,
  type Camera,
  Material,
  type Mesh,
  PerspectiveCamera,
  Raycaster,
  Vector2,
  Vector3,
} from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openAnyModel } from '../../tests/support/any_steps.ts'
import { drawnPoints, rounded } from '../../tests/support/drawn_points.ts'
import { stubPage } from '../../tests/support/whole_app.ts'
import type { MeasurementMark } from '../base/markup/markup_record.ts'
import { ownedMaterialsOf } from '../base/model/material_slots.ts'
import { isPlainMesh } from '../base/model/object_data.ts'
import { createComponentSearch } from '../field/search/component_search.ts'

/** Merged objects fill up with these few panels, and are then kept in place as those of a large façade are. */
vi.mock('../display/core/merged/merged_objects.ts', async (original) => {
  const all = await original<typeof import('../display/core/merged/merged_objects.ts')>()
  return { ...all, mergedObjects: { ...all.mergedObjects, capacity: 300 } }
})
vi.mock('../display/core/edge_line_table.ts', async (original) => ({
  ...(await original<typeof import('../display/core/edge_line_table.ts')>()),
  largestLineCount: 150,
}))

/** More of them find rarer faults: KEPT_RESULTS=2000. */
const sessions = Number(process.env['KEPT_RESULTS'] ?? 10)
const firstSession = Number(process.env['FROM'] ?? 1)
const stepsOfSession = 40
/** What is kept for longer goes through more. */
const stepsBetweenChecks = 4

/** Beside whole numbers: a ray that runs along a surface may hit it or not, as the last digit falls. */
const taps = [80.3, 140.3, 200.3, 260.3, 320.3].flatMap((clientX) =>
  [240.7, 320.7, 400.7, 480.7].map((clientY) => ({ clientX, clientY, pointerId: 1, pointerType: 'touch' })),
)
const searches = ['GB', 'x', 'y', 'steel', 'glass', '标高']

const disposed = new WeakSet<Material>()

beforeEach(() => {
  stubPage()
  const { dispose } = Material.prototype
  vi.spyOn(Material.prototype, 'dispose').mockImplementation(function (this: Material) {
    disposed.add(this)
    dispose.call(this)
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/** What the page shows and answers, most of it from what it kept, and a way to have all of that made anew. */
async function openWatched(start: number) {
  /** What each camera saw last. */
  const pictures = new Map<Camera, string[]>()
  const watched = await openAnyModel(start, (renderer, scene, camera) => {
    pictures.set(camera, drawnPoints(renderer, scene, camera))
  })
  const { app, shown, isDragging, rest } = watched
  const { ui, session, display, opened, planeTools, selection, measure, field, markList } = app
  const { searchFieldComponents } = createComponentSearch(app)
  const movingCamera = new PerspectiveCamera()
  display.changeSettings({ worldGridEnabled: false })
  rest()
  const marks = shown().map((object) => {
    const point = object.getWorldPosition(new Vector3()).toArray()
    const pointBindings = [markList.bindPointToObject(object, point)]
    return { points: [point], pointBindings } as unknown as MeasurementMark
  })

  const results: Readonly<Record<string, () => readonly unknown[]>> = {
    picture() {
      const { quadViewActive, quadViewCameras, activeCamera } = session.views
      const cameras = quadViewActive ? Object.values(quadViewCameras) : [activeCamera]
      return cameras.flatMap((camera) => pictures.get(camera) ?? [])
    },
    'boxes while the view moves': () => {
      display.renderMainFrame(movingCamera, true)
      return pictures.get(movingCamera) ?? []
    },
    'hits of rays': () => {
      const raycaster = new Raycaster()
      const camera = session.views.activeCamera
      const meshes = shown().filter(isPlainMesh)
      return taps.flatMap(({ clientX, clientY }) => {
        raycaster.setFromCamera(new Vector2(clientX / 200 - 1, 1 - clientY / 400), camera)
        const hits = raycaster.intersectObjects<Mesh>(meshes, false)
        return hits.map(({ object, point }) => `${object.id} ${rounded(point)}`)
      })
    },
    'analysed edges': () => [session.measure.edgeAnalysisActive && ui.nakedEdgeAnalysisStatus.textContent],
    'tapped object': () => taps.map((tap) => selection.pickObjectAt(tap)?.id),
    'snap point': () =>
      taps.map((tap) => {
        selection.dropSnapPreview()
        const { type, point } = selection.evaluateSnap(tap)
        return `${type} ${point && rounded(point)}`
      }),
    'room of all that shows': () => {
      const { min, max } = display.currentVisibleBounds()
      return [rounded([...min, ...max])]
    },
    'search result': () =>
      searches.flatMap((text) =>
        searchFieldComponents(text).results.map(({ object, name, facts }) =>
          [text, object.id, name, facts].join(),
        ),
      ),
    'panel number': () =>
      shown().map((object) => `${object.id} ${session.opened.fieldRecordByObject.get(object)?.number}`),
    'place of a mark': () => marks.flatMap((mark) => measure.resolveMeasurementPoints(mark).map(rounded)),
    'disposed material on': () =>
      session.opened.renderableObjects
        .filter((object) => ownedMaterialsOf((object as Mesh).material).some((worn) => disposed.has(worn)))
        .map(({ id }) => id),
    card: () => [ui.objectInfoTitle.textContent, ui.objectInfoLine.textContent],
  }

  /** Without these, every triangle is looked at. */
  const trees = new Map<BufferGeometry, BufferGeometry['boundsTree']>()
  function putTreesBack() {
    for (const [geometry, tree] of trees) geometry.boundsTree = tree
    trees.clear()
  }

  function makeAnew() {
    const { edgeAnalysisMode } = session.measure
    for (const mode of ['all', 'naked', edgeAnalysisMode]) measure.setEdgeAnalysisMode(mode)
    for (const object of session.opened.renderableObjects) {
      const { geometry } = object as Mesh
      if (geometry.boundsTree) trees.set(geometry, geometry.boundsTree)
      geometry.boundsTree = undefined
      // Parts of what came apart share its points; nobody could find their bounds again.
      const isWhole = geometry.drawRange.count === Infinity
      if (isWhole) Object.assign(geometry, { boundingSphere: null, boundingBox: null })
    }
    for (const mark of marks) mark.pointBindings = [...mark.pointBindings]
    // What is dragged is looked up again when the finger lifts.
    if (!isDragging()) {
      opened.refreshIndexedPlaces([session.opened.currentModel!])
      field.scheduleSearchIndexBuild()
      rest()
    }
    for (const _ of ['off', 'on']) planeTools.toggleSectionPlane()
    display.changeSettings({ displayMode: session.shell.displaySettings.displayMode })
    display.runVisibilityPass()
    display.clearQuadModeCaches()
    display.disposeStaticBatches()
    selection.refreshSelectedComponent()
    selection.renderSelectionDetails()
    display.requestRedraw()
    rest()
  }

  /** Nobody taps or searches while a finger drags. */
  const isAsked = (name: string) => name === 'picture' || !isDragging()
  const allResults = () =>
    Object.entries(results).map(([name, read]) => ({ name, lines: isAsked(name) ? read().map(String) : [] }))
  return { ...watched, allResults, makeAnew, putTreesBack }
}

function difference(kept: readonly string[], anew: readonly string[]): string[] {
  const [older, newer] = [leftOver(kept, anew), leftOver(anew, kept)]
  const isRounding = older.length === newer.length && older.every((line, at) => isNearly(line, newer[at]!))
  return isRounding ? [] : [...older.map((line) => `kept: ${line}`), ...newer.map((line) => `anew: ${line}`)]
}

/** What has no match among the others. A line may be there several times. */
function leftOver(lines: readonly string[], others: readonly string[]): string[] {
  const counts = new Map<string, number>()
  for (const line of others) counts.set(line, (counts.get(line) ?? 0) + 1)
  return lines.filter((line) => {
    const count = counts.get(line) ?? 0
    counts.set(line, count - 1)
    return count <= 0
  })
}

/** The same but for the last digit of its numbers. */
function isNearly(one: string, other: string): boolean {
  const number = /-?\d+(\.\d+)?/g
  const numbersOf = (line: string) => (line.match(number) ?? []).map(Number)
  const others = numbersOf(other)
  return (
    one.replace(number, '') === other.replace(number, '') &&
    numbersOf(one).every((value, at) => Math.abs(value - others[at]!) < 0.0015)
  )
}

/** Tries things out; the first thing that is not as it would be if it were made anew. */
async function findOutdated(start: number): Promise<string> {
  const { nextStep, pause, rest, allResults, makeAnew, putTreesBack } = await openWatched(start)
  const done: string[] = []
  for (let count = 1; count <= stepsOfSession; count++) {
    const { name, run } = nextStep()
    done.push(name)
    await run()
    const isChecked = count % stepsBetweenChecks === 0
    if (isChecked) rest()
    else pause()
    const kept = allResults()
    if (!isChecked) continue
    makeAnew()
    const anew = allResults()
    putTreesBack()
    for (const [index, { name, lines }] of kept.entries()) {
      const outdated = difference(lines, anew[index]!.lines)
      if (outdated.length > 0)
        return [`${start}: outdated ${name} after ${done.join(' ')}`, ...outdated.slice(0, 20)].join('\n')
    }
  }
  return ''
}

test.each(Array.from({ length: sessions }, (_, at) => firstSession + at))(
  'whatever was done, what the page kept is as it would be made anew (%i)',
  async (start) => expect(await findOutdated(start)).toBe(''),
)
