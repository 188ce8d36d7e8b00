/*
 * Merges the point-to-point and the rotate and orient tools into one set of methods; a name that
 * both had would be taken from the latter.
 */
import type { App } from '../app.ts'
import { createPlannedTransforms } from './planned_transform.ts'
import { createPointToPoint } from './point_to_point.ts'
import { createRotateOrient } from './rotate_orient.ts'
import type { SelectionQueries } from './selection_queries.ts'
import type { SessionCopies } from './session_copies.ts'

/** The tools that move the selection by tapped points. */
export function createPointTools(app: App, queries: SelectionQueries, copies: SessionCopies) {
  // Created once and handed to both tools, so they work on the same planned transforms.
  const transforms = createPlannedTransforms(app)
  return {
    ...createPointToPoint(app, queries, copies, transforms),
    ...createRotateOrient(app, queries, transforms),
  }
}
