import type { AppOf } from '../app.ts'

/** What the modules of this folder are handed: they write the folder's own slice of the session state and read the others. */
export type App = AppOf<'shell'>
