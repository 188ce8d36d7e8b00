import { Group, Mesh } from 'three'
import { afterAll, expect, test, vi } from 'vitest'
import { createApp } from '../src/app.ts'

/** Stands for everything on the page: it has whatever is asked for, and whatever it is told does nothing. */
const page: never = new Proxy(() => {}, {
  get(_, name) {
    if (name === Symbol.toPrimitive) return () => 0
    if (name === Symbol.iterator) return () => [].values()
    return name === 'length' ? 0 : page
  },
  set: () => true,
  apply: () => page,
}) as never

/** What has nothing to do with the open model. */
const staying = ['display.dirtyQuadViews', 'display.gizmoHandles']
/** Of the fingers on the screen. */
const pointers = /pointer/i

/** An object of the model, also where the state holds it as part of a selection, or as a point. */
function makeTrace() {
  const trace = new Mesh()
  return Object.assign(trace, {
    root: trace,
    roots: [trace],
    members: [trace],
    hitObject: trace,
    [Symbol.iterator]: () => [0, 0, 0].values(),
  })
}

afterAll(() => void vi.unstubAllGlobals())

test('every list, set and map of the session state lets go of the model when it is closed', () => {
  for (const name of ['document', 'window', 'localStorage', 'getComputedStyle']) vi.stubGlobal(name, page)
  for (const name of ['requestAnimationFrame', 'cancelAnimationFrame']) vi.stubGlobal(name, () => 0)
  const app = createApp(page)
  app.session.shell.renderer = page
  app.session.opened.currentModel = new Group()
  const trace = makeTrace()
  const fields = () =>
    Object.entries(app.session)
      .flatMap(([slice, state]) =>
        Object.entries(state).map(([field, value]: [string, unknown]) => ({
          name: `${slice}.${field}`,
          value,
        })),
      )
      .filter(({ name }) => !staying.includes(name) && !pointers.test(name))
  for (const { value } of fields()) {
    if (value instanceof Set) value.add(trace)
    else if (value instanceof Map) value.set(trace, {})
    else if (Array.isArray(value)) value.push(trace)
  }

  app.opened.closeModel()
  const holding = fields().filter(
    ({ value }) =>
      (Array.isArray(value) && value.includes(trace)) ||
      ((value instanceof Set || value instanceof Map) && value.has(trace)),
  )
  expect(holding.map(({ name }) => name)).toEqual([])
})
