/*
 * Creates one planner of transforms, hands it to both creators of point-driven tools, and merges
 * the functions they return into a single object, in which a later name would replace an equal
 * earlier one.
 */
import type { App } from '../app.ts'
import type { SessionCopies } from '../history/session_copies.ts'
import type { SelectionQueries } from '../selection_queries.ts'
import { createPlannedTransforms } from './planned_transform.ts'
import { createPointToPoint } from './point_to_point.ts'
import { createRotateOrient } from './rotate_orient.ts'

/** The tools that move the selection by tapped points. */
export function createPointTools(app: App, queries: SelectionQueries, copies: SessionCopies) {
  const transforms = createPlannedTransforms(app)
  return {
    ...createPointToPoint(app, queries, copies, transforms),
    ...createRotateOrient(app, queries, transforms),
  }
}
