import type { App } from '../../src/app.ts'
import { createMarkupList } from '../../src/field/markup/markup_list.ts'
import { createSession } from '../../src/session.ts'

/**
 * An app without a page, for tests of single modules: the session state is real, every service writes its name and
 * arguments into `calls` and answers nothing, except that the markup list is kept and that work handed to a cache is done. Give a service an answer by assigning it:
 * `app.edit.x = () => …`.
 */
export function createRecordingApp(): { app: App; calls: [name: string, ...args: unknown[]][] } {
  const calls: [string, ...unknown[]][] = []
  const services = (folder: string) =>
    new Proxy<Record<string, unknown>>(
      {},
      {
        get: (assigned, name) =>
          name in assigned
            ? assigned[String(name)]
            : (...args: unknown[]) => {
                calls.push([`${folder}.${String(name)}`, ...args])
                return String(name).endsWith('InSteps') ? [].values() : undefined
              },
      },
    ) as never
  const app: App = {
    ui: {} as App['ui'],
    session: createSession(),
    shell: services('shell'),
    loading: services('loading'),
    display: services('display'),
    navigation: services('navigation'),
    selection: services('selection'),
    measure: services('measure'),
    field: services('field'),
    edit: services('edit'),
  }
  Object.assign(app.field, createMarkupList(app))
  const atOnce = (work: () => unknown) => work()
  Object.assign(app.shell, {
    withPassCache: atOnce,
    withPassCacheInSteps: (work: unknown) => work,
    withSelectAllCache: atOnce,
  })
  return { app, calls }
}
