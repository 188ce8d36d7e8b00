import { millimetersPerUnitCode } from '../base/geometry/units.ts'
import { tablesOf } from '../base/model/model_tables.ts'
import type { App } from './app.ts'
import { createAreaBatch } from './area_batch.ts'
import { createBatchFontSize } from './batch_font_size.ts'
import { createBindings } from './bindings.ts'
import { sampleMeshFace } from './core/face_angle.ts'
import { createCurrentValues } from './current_values.ts'
import { createEdgeAnalysis } from './edge_analysis.ts'
import { createFlatLooks } from './flat_looks.ts'
import { createForgetModel } from './forget_model.ts'
import { createMeasurementKinds } from './kinds/index.ts'
import { createLabelLayout } from './label_layout.ts'
import { createLabels } from './labels.ts'
import { createLengthPicks } from './length_picks.ts'
import { createMarkGeometry } from './mark_geometry.ts'
import { createMarks } from './marks.ts'
import { createMeasurementSession } from './measurement_session.ts'
import { createObjectAreas } from './object_areas.ts'
import { bindingObjectKey } from './object_keys.ts'
import { createPointTaps } from './point_taps.ts'
import { createSegmentLength } from './segment_length.ts'
import { createSelectionMarking } from './selection_marking.ts'
import type { MeasureServices } from './services.ts'
import { createStyleDialogs } from './style_dialogs.ts'

export function createMeasure(app: App): MeasureServices {
  const bindings = createBindings(app)
  const lengthPicks = createLengthPicks(app)
  const objectAreas = createObjectAreas(app)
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
  const { startMeasurement, ...measurementSession } = createMeasurementSession(app, kinds)
  const { startSegmentLengthTool, ...segmentLength } = createSegmentLength(app, lengthPicks)
  const currentValues = createCurrentValues(app, bindings, objectAreas)
  return {
    ...createForgetModel(app),
    ...createStyleDialogs(app, kinds, { startMeasurement, startSegmentLengthTool }),
    ...measurementSession,
    ...segmentLength,
    ...areaBatch,
    ...createBatchFontSize(app),
    ...createEdgeAnalysis(app),
    objectsAreaSummary: objectAreas.objectsAreaSummary,
    ...createMarks(app, bindings),
    ...createMarkGeometry(bindings, kinds),
    ...createLabels(app, kinds, currentValues),
    ...createLabelLayout(app),
    sampleMeshFace,
    bindingObjectKey,
    bindPointToObject: bindings.bindPointToObject,
    bindingWorldPoint: bindings.bindingWorldPoint,
    isMarkupOnRemovedObject: currentValues.isMarkupOnRemovedObject,
    millimetersPerModelUnit() {
      const { settings } = tablesOf(app.session.loading.currentModel)
      return millimetersPerUnitCode(settings?.modelUnitSystem?.value)
    },
  }
}
