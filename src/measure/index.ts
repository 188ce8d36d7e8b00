/*
 * Builds the measuring tools and merges them into one flat object. The length picks, object areas
 * and kinds are made once and handed on, so taps, labels and style dialogs work with the same
 * ones. On the way it also hooks into the mark list, the selection, the navigation and the
 * notices. Several parts take `measure` out of `app` while this still runs, so it must already be
 * an object by then, and have its methods by the first tap.
 */
import type { App } from './app.ts'
import { createAreaBatch } from './area_batch.ts'
import { sampleMeshFace } from './core/face_angle.ts'
import { createCurrentValues } from './current_values.ts'
import { createEdgeAnalysis } from './edge_analysis.ts'
import { createFlatLooks } from './flat_looks.ts'
import { hearNotices } from './heard_notices.ts'
import { createMeasurementKinds } from './kinds/index.ts'
import { createLabelLayout } from './label_layout.ts'
import { createLabels } from './labels.ts'
import { createLengthPicks } from './length_picks.ts'
import { createMarkExtents } from './mark_extents.ts'
import { createMarkGeometry } from './mark_geometry.ts'
import { createMarks } from './marks.ts'
import { createMeasurementSession } from './measurement_session.ts'
import { createObjectAreas } from './object_areas.ts'
import type { MeasureParts } from './parts.ts'
import { createPointTaps } from './point_taps.ts'
import { createSegmentLength } from './segment_length.ts'
import { createSelectionMarking } from './selection_marking.ts'
import { createStyleDialogs } from './style_dialogs.ts'

export function createMeasure(app: App): MeasureParts {
  const { bindings } = app.markList
  const lengthPicks = createLengthPicks(app)
  const objectAreas = createObjectAreas(app)
  // These three go to the kinds of measurement and are left out of the rest, which is spread into
  // the result.
  const { markSelectedAreas, addMark, addTotalMark, ...areaBatch } = createAreaBatch(app, objectAreas)
  const kinds = createMeasurementKinds(app, {
    lengthPicks,
    pointTaps: createPointTaps(app),
    flatLooks: createFlatLooks(app),
    selectionMarking: createSelectionMarking(app),
    objectAreas,
    areaBatch: { markSelectedAreas, addMark, addTotalMark },
    bindings,
  })
  // `startMeasurement` is held back from the result in the same way, and given to the style
  // dialogs.
  const { startMeasurement, ...measurementSession } = createMeasurementSession(app, kinds)
  const { startSegmentLengthTool } = createSegmentLength(app, lengthPicks)
  const currentValues = createCurrentValues(app, bindings, objectAreas)
  app.markList.countAsGone(currentValues.hasNoValue)
  app.selection.describeWith(objectAreas.describeArea)
  app.navigation.focusOnMarks(createMarkExtents(app))
  hearNotices(app)
  // Where two parts have a method of the same name, the later spread wins without a warning.
  return {
    ...createStyleDialogs(app, kinds, { startMeasurement, startSegmentLengthTool }),
    ...measurementSession,
    ...areaBatch,
    ...createEdgeAnalysis(app),
    ...createMarks(app, bindings),
    ...createMarkGeometry(bindings, kinds),
    ...createLabels(app, kinds, currentValues),
    ...createLabelLayout(app),
    sampleMeshFace,
  }
}
